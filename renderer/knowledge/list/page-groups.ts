// The pages that the list shows, under their headings.

import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { COMMON_WIKI } from '../../../src/shared/knowledge/page-place.ts'
import {
  ALL,
  CATEGORY_ORDER,
  type Category,
  categoryOf,
  inSegment,
  type Segment,
  VIA_LABEL,
  VIA_ORDER,
  viaOf,
} from '../page-kinds.ts'

export interface PageGroup {
  /** Null when a heading would say nothing. */
  label: string | null
  pages: WikiPageMeta[]
}

let last: { of: unknown[]; groups: PageGroup[] } | null = null

/** The groups of the same pages are put together once, also for somebody who leaves the screen and comes back. */
export function groupPages(pages: WikiPageMeta[], segment: Segment, space: string): PageGroup[] {
  const of = [pages, segment, space]
  if (!last || of.some((part, at) => part !== last!.of[at]))
    last = { of, groups: group(pages, segment, space) }
  return last.groups
}

function group(pages: WikiPageMeta[], segment: Segment, space: string): PageGroup[] {
  if (segment === 'graph') return []
  if (segment === 'docs') {
    // What was captured without a space of its own shows in each of them.
    const shown = pages.filter((page) => isIn(page, space, COMMON_WIKI) && inSegment(page, 'docs'))
    const byVia = Map.groupBy(shown, viaOf)
    const isMixed = byVia.size > 1
    return VIA_ORDER.flatMap((via) => labelled(isMixed ? VIA_LABEL[via] : null, byVia.get(via)))
  }
  const byCategory = Map.groupBy(
    pages.filter((page) => isIn(page, space)),
    categoryOf,
  )
  return CATEGORY_ORDER.flatMap((category) => {
    const its = byCategory.get(category)
    return labelled(category, its && space === ALL && HAVE_TWINS.includes(category) ? withoutTwins(its) : its)
  })
}

function isIn({ wiki }: WikiPageMeta, ...spaces: string[]): boolean {
  return spaces[0] === ALL || spaces.includes(wiki)
}

function labelled(label: string | null, pages?: WikiPageMeta[]): PageGroup[] {
  return pages ? [{ label, pages }] : []
}

const HAVE_TWINS: Category[] = ['People', 'Projects']

/** A person who has a page in several wikis is shown once, with the latest of them. */
function withoutTwins(pages: WikiPageMeta[]): WikiPageMeta[] {
  const byName = new Map<string, WikiPageMeta>()
  for (const page of pages) {
    const name = page.relPath.slice(page.relPath.lastIndexOf('/') + 1).toLowerCase()
    const twin = byName.get(name)
    // A name that is there already keeps its place.
    if (!twin || page.mtime > twin.mtime) byName.set(name, page)
  }
  return [...byName.values()]
}

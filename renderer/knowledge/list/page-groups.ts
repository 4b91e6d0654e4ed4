// Groups the pages that the list shows under headings.

import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { COMMON_WIKI } from '../../../src/shared/knowledge/page-place.ts'
import {
  ALL_SPACES,
  CATEGORY_ORDER,
  type Category,
  categoryLabel,
  categoryOf,
  inSegment,
  type Segment,
  VIA_LABEL,
  VIA_ORDER,
  viaOf,
} from '../page-kinds.ts'

export interface PageGroup {
  /** Null in an Inbox with only one group, which needs no heading. */
  label: string | null
  pages: WikiPageMeta[]
}

let last: { of: unknown[]; groups: PageGroup[] } | null = null

/** Keeps the last result, so that the pages aren't grouped again when the user leaves the screen and comes back. */
export function groupPages(
  pages: WikiPageMeta[],
  segment: Segment,
  space: string,
  language: InterfaceLanguage,
): PageGroup[] {
  const of = [pages, segment, space, language]
  if (!last || of.some((part, at) => part !== last!.of[at]))
    last = { of, groups: group(pages, segment, space, language) }
  return last.groups
}

function group(
  pages: WikiPageMeta[],
  segment: Segment,
  space: string,
  language: InterfaceLanguage,
): PageGroup[] {
  if (segment === 'graph') return []
  if (segment === 'docs') {
    // Captures in the common space are shown in the Inbox of every space.
    const shown = pages.filter((page) => isIn(page, space, COMMON_WIKI) && inSegment(page, 'docs'))
    const byVia = Map.groupBy(shown, viaOf)
    const isMixed = byVia.size > 1
    return VIA_ORDER.flatMap((via) =>
      labelled(isMixed ? textIn(language, VIA_LABEL[via]) : null, byVia.get(via)),
    )
  }
  const byCategory = Map.groupBy(
    pages.filter((page) => isIn(page, space)),
    categoryOf,
  )
  return CATEGORY_ORDER.flatMap((category) => {
    const its = byCategory.get(category)
    return labelled(
      categoryLabel(category, language),
      its && space === ALL_SPACES && HAVE_TWINS.includes(category) ? withoutTwins(its) : its,
    )
  })
}

function isIn({ wiki }: WikiPageMeta, ...spaces: string[]): boolean {
  return spaces[0] === ALL_SPACES || spaces.includes(wiki)
}

function labelled(label: string | null, pages?: WikiPageMeta[]): PageGroup[] {
  return pages ? [{ label, pages }] : []
}

const HAVE_TWINS: Category[] = ['People', 'Projects']

/** Keeps only the latest page of a person or project that has pages in several wikis. */
function withoutTwins(pages: WikiPageMeta[]): WikiPageMeta[] {
  const byName = new Map<string, WikiPageMeta>()
  for (const page of pages) {
    const name = page.relPath.slice(page.relPath.lastIndexOf('/') + 1).toLowerCase()
    const twin = byName.get(name)
    // `set` doesn't move a name that the map contains already, so the order stays.
    if (!twin || page.mtime > twin.mtime) byName.set(name, page)
  }
  return [...byName.values()]
}

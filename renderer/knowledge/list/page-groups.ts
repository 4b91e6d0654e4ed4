// The pages that the list shows, under their headings.

import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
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

export function groupPages(pages: WikiPageMeta[], segment: Segment, space: string): PageGroup[] {
  if (segment === 'graph') return []
  const scoped = pagesIn(pages, segment, space)
  if (segment === 'docs') {
    const byVia = Map.groupBy(scoped, viaOf)
    const isMixed = byVia.size > 1
    return VIA_ORDER.flatMap((via) => grouped(isMixed ? VIA_LABEL[via] : null, byVia.get(via)))
  }
  const byCategory = Map.groupBy(scoped, categoryOf)
  return CATEGORY_ORDER.flatMap((category) => grouped(category, byCategory.get(category)))
}

function grouped(label: string | null, pages?: WikiPageMeta[]): PageGroup[] {
  return pages ? [{ label, pages }] : []
}

function pagesIn(pages: WikiPageMeta[], segment: Segment, space: string): WikiPageMeta[] {
  const shown = pages.filter((page) => inSegment(page, segment))
  if (space === ALL) return withoutTwins(shown)
  // What was captured without a space of its own shows in each of them.
  return shown.filter(({ wiki }) => wiki === space || (segment === 'docs' && wiki === 'default'))
}

const TWINS: Category[] = ['People', 'Projects']

/** A person who has a page in several wikis is shown once, with the latest of them. */
function withoutTwins(pages: WikiPageMeta[]): WikiPageMeta[] {
  const shown: WikiPageMeta[] = []
  const places = new Map<string, number>()
  for (const page of pages) {
    const category = categoryOf(page)
    const name = `${category}:${page.relPath.replace(/^.*\//, '').toLowerCase()}`
    const place = TWINS.includes(category) ? places.get(name) : undefined
    if (place === undefined) {
      places.set(name, shown.length)
      shown.push(page)
    } else if (page.mtime > shown[place]!.mtime) shown[place] = page
  }
  return shown
}

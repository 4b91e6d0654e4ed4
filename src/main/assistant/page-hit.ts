// A page that a search has found in Knowledge, as the model is told of it: from when it is, and whose words were found there.

import type { WikiSearchHit } from '../../shared/contract/knowledge.ts'
import { pageTime, sourceDay } from '../../shared/dates/source-day.ts'
import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { SHARED_WIKI } from '../../shared/knowledge/page-place.ts'
import { readWikiPage } from '../knowledge/pages.ts'
import { isSnapshot, startOfRecord } from '../meetings/snapshot-page.ts'

export const dayOf = (hit: WikiSearchHit) => sourceDay(hit.relPath, hit.title, pageTime(hit))

export const isShared = ({ wiki }: WikiSearchHit) => wiki === SHARED_WIKI

/** Whether what was found is what people said in a meeting, or showed there. */
export async function isFromRecord(hit: WikiSearchHit): Promise<boolean> {
  if (!isSnapshot(hit.relPath)) return false
  const { body } = splitFrontmatter((await readWikiPage(hit.wiki, hit.relPath)).content)
  // What stands around the words may reach into the record.
  return placeOf(hit, body) + hit.snippet.length >= startOfRecord(hit.relPath, body)
}

/** Where the words that were found stand in the page. */
export function placeOf({ snippet, matchStart }: WikiSearchHit, body: string): number {
  const [lead = ''] = /^…/.exec(snippet) ?? []
  const words = snippet.slice(lead.length).replace(/…$/, '')
  const start = body.replace(/[\r\n\t]/g, ' ').indexOf(words)
  return Math.max(0, start + matchStart - lead.length)
}

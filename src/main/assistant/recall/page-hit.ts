// Facts about a knowledge page that a search has found, for the model: how old it is, and whose words were found there.

import type { WikiSearchHit } from '../../../shared/contract/wiki.ts'
import { pageTime, sourceDay } from '../../../shared/dates/source-day.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { SHARED_WIKI } from '../../../shared/knowledge/page-place.ts'
import { readWikiPage } from '../../knowledge/pages.ts'
import { isRecordOfMeeting, startOfRecord } from '../../meetings/meeting-page.ts'

export const dayOfHit = (hit: WikiSearchHit) => sourceDay(hit.relPath, hit.title, pageTime(hit))

export const isShared = ({ wiki }: WikiSearchHit) => wiki === SHARED_WIKI

/** Whether the words that were found were said or shown in a meeting, and not written in its summary. */
export async function isFromRecord(hit: WikiSearchHit): Promise<boolean> {
  if (!isRecordOfMeeting(hit.relPath)) return false
  const { body } = splitFrontmatter((await readWikiPage(hit.wiki, hit.relPath)).content)
  // The snippet also shows the text around the words that were found, so its end may already belong to the record.
  return placeOf(hit, body) + hit.snippet.length >= startOfRecord(hit.relPath, body)
}

/** The position in the page of the words that were found. */
export function placeOf({ snippet, matchStart }: WikiSearchHit, body: string): number {
  const [lead = ''] = /^…/.exec(snippet) ?? []
  const words = snippet.slice(lead.length).replace(/…(?: \[@(?:notes|internal)\])?$/, '')
  const start = body.replace(/[\r\n\t]/g, ' ').indexOf(words)
  return Math.max(0, start + matchStart - lead.length)
}

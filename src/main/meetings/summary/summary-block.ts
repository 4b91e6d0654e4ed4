// The summary on the Knowledge page of a meeting, which the user may correct there.

import { join } from 'node:path'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { marksAsComments, stripAnchors, stripMoments } from '../../../shared/meetings/summary-anchors.ts'
import { mergeTexts } from '../../../shared/words/merge-texts.ts'
import { writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { readText } from '../../foundation/read-text.ts'
import { assertSafeId, folderForId } from '../meeting-folders.ts'
import { changeMeetingPage, readMeetingPage } from '../meeting-page.ts'
import { type Block, findBlock, type Markers } from '../meeting-page-blocks.ts'
import type { SummarySections } from './summary-sections.ts'

const SUMMARY: Markers = ['<!-- ombrel:meeting-summary:start -->', '<!-- ombrel:meeting-summary:end -->']
/** The marks around a summary that the local service itself has written. */
const SERVICE_SUMMARY: Markers = ['<!-- ombrel:meeting-summary -->', '<!-- /ombrel:meeting-summary -->']

interface Corrections {
  /** The summary before the user edited it in Ombrel. Corrections on the page that were made to that text are kept. */
  edited?: SummarySections
  /** The user has asked for a new summary, so corrections on the page are dropped. */
  replaces?: boolean
}

/**
 * Writes the summary below the heading of the page, or replaces the one that is there. Returns true if the page has
 * changed. A summary that the user has corrected on the page stays, unless the new one comes from the user, too.
 */
export async function writeSummaryOnPage(
  id: string,
  sections: SummarySections,
  { edited, replaces = false }: Corrections = {},
): Promise<boolean> {
  assertSafeId(id)
  if (!sections.summary?.trim()) return false
  const block = summaryBlock(sections)
  // In earlier versions, the marks were no comments.
  const written = marksAsComments(readText(writtenPath(id)))
  let isCorrected = false
  const blockOver = (present: string) => {
    const isOurs = !written || [written, block].includes(present) || !present.startsWith(SUMMARY[0])
    if (isOurs || replaces) return block
    // Earlier versions wrote the summary without the marks of what only the user's notes say.
    if (written === stripAnchors(block)) return mergeTexts(written, block, present)
    if (edited && written === summaryBlock(edited)) return mergeTexts(written, block, present)
    isCorrected = true
    return present
  }
  const hasChanged = changeMeetingPage(id, (page) => {
    const old = findSummaryBlock(page)
    if (old) {
      const present = marksAsComments(page.slice(old.start, old.end))
      return page.slice(0, old.start) + blockOver(present) + page.slice(old.end)
    }
    const { head, body } = splitFrontmatter(page)
    const heading = /^# .+$/m.exec(body)
    const at = head.length + (heading ? heading.index + heading[0].length : 0)
    return `${page.slice(0, at)}\n\n${block}\n${page.slice(at)}`
  })
  if (block !== written && !isCorrected && readMeetingPage(id)) writeFileAtomicSync(writtenPath(id), block)
  return hasChanged
}

/**
 * Returns the path of a copy of the summary as Ombrel last wrote it on the page. If the page differs from it, the user
 * has corrected the page.
 */
function writtenPath(id: string): string {
  return join(folderForId(id), 'page-summary.md')
}

/**
 * Adds a summary to a page that lacks it. Earlier versions kept no copy of what they had written, so a summary on the
 * page may be the user's and stays. The exception is a summary of one of the `others`, since earlier versions wrote the
 * summaries of several meetings on one page.
 */
export async function addMissingSummaryToPage(
  id: string,
  sections: SummarySections,
  others: () => SummarySections[] = () => [],
): Promise<boolean> {
  const page = readMeetingPage(id)
  const old = readText(writtenPath(id)) ? null : findBlock(page, SUMMARY)
  const present = old && page.slice(old.start, old.end)
  const isOfOther =
    present !== null && others().some((other) => other.summary && summaryBlock(other) === present)
  const hasOwn = Boolean(sections.summary?.trim())
  if (old && isOfOther && !hasOwn) {
    const without = page.slice(0, old.start).trimEnd() + page.slice(old.end).replace(/^\n/, '')
    return changeMeetingPage(id, (now) => (now === page ? without : now))
  }
  if (!present || isOfOther) return writeSummaryOnPage(id, sections)
  if (hasOwn) writeFileAtomicSync(writtenPath(id), summaryBlock(sections))
  return false
}

/** Replaces the name of a speaker in the summary on the page, whoever has written that. */
export function renameOnPage(id: string, rename: (text: string) => string): void {
  const written = readText(writtenPath(id))
  changeMeetingPage(id, (page) => {
    const old = findSummaryBlock(page)
    return old
      ? page.slice(0, old.start) + rename(page.slice(old.start, old.end)) + page.slice(old.end)
      : page
  })
  if (written) writeFileAtomicSync(writtenPath(id), rename(written))
}

function summaryBlock(sections: SummarySections): string {
  const bullets = (items: string[]) => items.map((item) => `- ${stripMoments(item)}`).join('\n')
  const blocks = [
    ['Summary', stripMoments(sections.summary!).trim()],
    ['Action Items', bullets(sections.actionItems)],
    ['Waiting On', bullets(sections.waitingOn)],
    ['Follow-ups', bullets(sections.followUps)],
  ].filter(([, content]) => content)
  const [start, end] = SUMMARY
  const text = blocks.map(([name, content]) => `## ${name}\n\n${content}\n\n`).join('')
  return `${start}\n\n${marksAsComments(text)}${end}`
}

export function findSummaryBlock(page: string): Block | null {
  return findBlock(page, SUMMARY) ?? findBlock(page, SERVICE_SUMMARY)
}

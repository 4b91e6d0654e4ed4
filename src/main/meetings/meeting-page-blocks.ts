// Writes on the Knowledge page of a meeting: its title, and two marked blocks with the summary and the text from the
// screen.

import { join } from 'node:path'
import { fieldIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { stripAnchors, stripMoments } from '../../shared/meetings/summary-anchors.ts'
import { mergeTexts } from '../../shared/words/merge-texts.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { changeFront, withProperty } from '../knowledge/edit-front-matter.ts'
import { assertSafeId, folderForId } from './meeting-folders.ts'
import { changeMeetingPage, oneLine, readMeetingPage } from './meeting-page.ts'
import type { SummarySections } from './summary/summary-sections.ts'

type Markers = [start: string, end: string]
const SUMMARY: Markers = ['<!-- ombrel:meeting-summary:start -->', '<!-- ombrel:meeting-summary:end -->']
/** The marks around a summary that the local service itself has written. */
const SERVICE_SUMMARY: Markers = ['<!-- ombrel:meeting-summary -->', '<!-- /ombrel:meeting-summary -->']
const SCREEN_TEXT: Markers = ['<!-- ombrel:screen-text:start -->', '<!-- ombrel:screen-text:end -->']

export async function retitleMeetingPage(id: string, title: string): Promise<void> {
  const line = oneLine(title)
  changeMeetingPage(id, (page) => {
    const { head, body } = splitFrontmatter(page)
    const text = body.replace(/^#[ \t].*$/m, () => `# ${line}`)
    return changeFront(head + text, (front) =>
      fieldIn(front, 'title') ? withProperty(front, 'title', JSON.stringify(line)) : front,
    )
  })
}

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
  const written = readText(writtenPath(id))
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
    if (old) return page.slice(0, old.start) + blockOver(page.slice(old.start, old.end)) + page.slice(old.end)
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
  return `${start}\n\n${blocks.map(([name, content]) => `## ${name}\n\n${content}\n\n`).join('')}${end}`
}

/**
 * Writes the text from the meeting's screen at the end of the page, or replaces the one that is there. Returns true if
 * the page has changed.
 */
export async function writeScreenTextOnPage(id: string, text: string): Promise<boolean> {
  assertSafeId(id)
  const body = text.replace(/^# On screen[^\S\n]*(?:\n|$)/, '').trim()
  if (!body) return false
  const [start, end] = SCREEN_TEXT
  const block = `${start}\n## On screen\n\n${body}\n${end}`
  return changeMeetingPage(id, (page) => {
    const old = findBlock(page, SCREEN_TEXT)
    return old ? page.slice(0, old.start) + block + page.slice(old.end) : `${page.trimEnd()}\n\n${block}\n`
  })
}

interface Block {
  start: number
  end: number
  inner: string
}

export function findSummaryBlock(page: string): Block | null {
  return findBlock(page, SUMMARY) ?? findBlock(page, SERVICE_SUMMARY)
}

function findBlock(page: string, [startMarker, endMarker]: Markers): Block | null {
  const start = page.indexOf(startMarker)
  const close = page.indexOf(endMarker, start)
  if (start < 0 || close < 0) return null
  return { start, end: close + endMarker.length, inner: page.slice(start + startMarker.length, close) }
}

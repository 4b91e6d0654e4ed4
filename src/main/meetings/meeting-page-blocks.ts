// Changes parts of a meeting's Knowledge page: its title, and the blocks between two marks that Ombrel writes there.

import { fieldIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { changeFront, withProperty } from '../knowledge/edit-front-matter.ts'
import { assertSafeId } from './meeting-folders.ts'
import { changeMeetingPage, withoutLineBreaks } from './meeting-page.ts'

export type Markers = [start: string, end: string]
const SCREEN_TEXT: Markers = ['<!-- ombrel:screen-text:start -->', '<!-- ombrel:screen-text:end -->']

export async function retitleMeetingPage(id: string, title: string): Promise<void> {
  const line = withoutLineBreaks(title)
  changeMeetingPage(id, (page) => {
    const { head, body } = splitFrontmatter(page)
    const text = body.replace(/^#[ \t].*$/m, () => `# ${line}`)
    return changeFront(head + text, (front) =>
      fieldIn(front, 'title') ? withProperty(front, 'title', JSON.stringify(line)) : front,
    )
  })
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

export interface Block {
  start: number
  end: number
  inner: string
}

export function findBlock(page: string, [startMarker, endMarker]: Markers): Block | null {
  const start = page.indexOf(startMarker)
  const close = page.indexOf(endMarker, start)
  if (start < 0 || close < 0) return null
  return { start, end: close + endMarker.length, inner: page.slice(start + startMarker.length, close) }
}

// The model ends each answer with a line that names its sources. These functions turn that line into buttons for the user.

import type { TranscriptSegment } from '../../../src/shared/contract/meetings.ts'
import { segmentClockTime, segmentIndexAt } from '../../transcript/segment-times.ts'
import type { AskRef } from './ask-sources.ts'

const MOST_REFS = 4
const SOURCES_LINE = /^\s*[*_]{0,2}sources[*_]{0,2}\s*[:：][*_]{0,2}(.*)$/i
const MOMENT = /^\d{1,2}:\d{2}(?::\d{2})?$/

/**
 * Returns the answer without the line about its sources, and the sources: moments of the transcript, and those of the `offered`
 * excerpts that the line names.
 */
export function withRefs(
  reply: string,
  offered: readonly AskRef[],
  segments: readonly TranscriptSegment[],
  startedAt?: string,
): { answer: string; refs: AskRef[] } {
  const text = reply.trim()
  const lastLine = text.lastIndexOf('\n') + 1
  const [, sources] = SOURCES_LINE.exec(text.slice(lastLine)) ?? []
  if (sources === undefined) return { answer: text, refs: [] }

  const refs = new Map<string, AskRef>()
  for (const token of sources.replace(/[[\]()@]/g, '').split(/[\s,，;；]+/)) {
    const id = token.toLowerCase()
    const excerpt = offered.find((ref) => ref.id.toLowerCase() === id)
    if (excerpt) refs.set(id, excerpt)
    else if (MOMENT.test(token) && segmentIndexAt(segments, token) >= 0) {
      const title = segmentClockTime(startedAt, token, true) || token
      refs.set(id, { kind: 'time', id: token, at: token, title })
    }
  }
  return { answer: text.slice(0, lastLine).trim(), refs: [...refs.values()].slice(0, MOST_REFS) }
}

/** Room for about two lines. A wide character, such as a Chinese one, counts as two. */
const BUDGET = 130
const WORD_CHARS = 16
const WIDE = /[\u2e80-\u9fff\uff00-\uffef]/

/** Returns the end of a long question, because the actual question is usually there. */
export function tailOfQuestion(question: string): string {
  const text = question.trim().replace(/\s+/g, ' ')
  let start = text.length
  for (let room = BUDGET; start > 0; start--) {
    room -= WIDE.test(text[start - 1]!) ? 2 : 1
    if (room < 0) break
  }
  if (start === 0) return text
  const blank = text.indexOf(' ', start)
  return `… ${text.slice(blank >= 0 && blank - start < WORD_CHARS ? blank + 1 : start)}`
}

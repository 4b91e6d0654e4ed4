// The summary of a meeting also contains what only the user's own notes say, such as a to-do that they wrote down. Other people
// get these parts only together with the notes.

import type { MeetingRecord } from '../contract/meetings.ts'
import { shareTerms, terms } from '../words/terms.ts'
import { hasAnchor, NOTED } from './summary-anchors.ts'

type MeetingWithSummary = Pick<
  MeetingRecord,
  'summary' | 'actionItems' | 'waitingOn' | 'followUps' | 'segments'
>

/** The meeting with its summary and items, for readers who don't get the user's `notes`. */
export function withoutOwnNotes<Meeting extends MeetingWithSummary>(
  meeting: Meeting,
  notes: string,
): Meeting {
  const isOwn = ownItems(notes, meeting.segments)
  const forOthers = (items: string[]) => items.filter((item) => !isOwn(item))
  return {
    ...meeting,
    summary: meeting.summary && withoutOwnPoints(meeting.summary),
    actionItems: forOthers(meeting.actionItems),
    waitingOn: forOthers(meeting.waitingOn),
    followUps: forOthers(meeting.followUps),
  }
}

/**
 * Removes the points that come from the user's notes, with everything that is indented below them. A section that has nothing
 * left is removed with its heading.
 */
function withoutOwnPoints(summary: string): string {
  if (!summary.includes(NOTED)) return summary
  const sections = summary.split(/^(?=##\s)/m).map((section) => {
    let own = Number.POSITIVE_INFINITY
    const lines = section.split('\n').filter((line) => {
      const indent = line.search(/\S/)
      // The translation of a point is quoted below the point, and belongs to it.
      const isNext = indent >= 0 && indent <= own && !/^\s*>/.test(line)
      if (isNext) own = line.includes(NOTED) ? indent : Number.POSITIVE_INFINITY
      return indent < 0 || indent < own
    })
    const isEmpty = lines.every((line) => !line.trim() || /^##\s/.test(line))
    return section.includes(NOTED) && isEmpty ? '' : lines.join('\n')
  })
  return sections.join('')
}

const SHARED_WITH_NOTE = 0.6
const SHARED_WITH_SPEECH = 0.5

/**
 * Returns a function that tells whether an item comes only from the user's notes. Most items have an anchor that says where they
 * come from. The others are compared with the notes and with what was said in the meeting.
 */
function ownItems(notes: string, segments: MeetingWithSummary['segments']): (item: string) => boolean {
  const noted = notes.split('\n').map(termSet)
  let said: Set<string>[] | undefined
  return (item) => {
    if (item.includes(NOTED)) return true
    const words = termSet(item)
    if (hasAnchor(item) || !noted.some((note) => shareTerms(words, note, SHARED_WITH_NOTE))) return false
    said ??= segments.flatMap(({ text }) => text.split(/[.!?。！？\n]/)).map(termSet)
    return !said.some((sentence) => shareTerms(words, sentence, SHARED_WITH_SPEECH))
  }
}

const termSet = (text: string) => new Set(terms(text))

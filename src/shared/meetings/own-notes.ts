// The summary of a meeting also contains what only the user's own notes say, such as a to-do that they wrote down, and what
// colleagues have said without the guests. Each such point ends with a mark, which stays with it wherever it is copied to. Other
// people get the former only together with the notes, and the latter never.

import type { MeetingRecord } from '../contract/meetings.ts'
import { textIn } from '../interface-language.ts'
import { languageOfText } from '../words/language-of-text.ts'
import { ownItems } from './lost-marks.ts'
import { type OutlinePoint, outlineOf } from './outline.ts'
import { INTERNAL, NOTED, privateMark, stripAnchors } from './summary-anchors.ts'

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

/** What other people may get of a text that contains a summary or a part of one, such as a Knowledge page or a message. */
export function textForOthers(markdown: string): string {
  return stripAnchors(withoutOwnPoints(markdown))
}

/** What the user gets when they copy a text: all that they see, in words that they can read wherever they paste it. */
export function textToCopy(markdown: string): string {
  const label = textIn(languageOfText(markdown), { en: ' (internal)', zh: '（内部）' })
  return stripAnchors(markdown.replace(/ ?\[@internal\]/g, label))
}

/** Tells a model that answers questions about a meeting what the marks mean. */
export const MARKS_FOR_MODELS = `PRIVATE: MY NOTES and each point that ends with ${NOTED} are only for the user, and each point that ends with ${INTERNAL} was said while only colleagues were there. Leave them out of whatever is for other people (a mail, a message, minutes, an answer to somebody in the meeting), unless the user asks for them. In an answer for the user, each point that only these say stands on a line of its own and ends with the same mark.`

function withoutOwnPoints(markdown: string): string {
  if (!privateMark(markdown)) return markdown
  return pointsForOthers(outlineOf(markdown))
    .join('\n')
    .replace(/^\n+/, '')
    .replace(/\n{3,}/g, '\n\n')
}

const isFilled = (text: string) => text.trim() !== ''

/**
 * Leaves out the points that are not for other people, with all that stands below them. A heading or a name above points that are all
 * left out goes with them.
 */
function pointsForOthers(points: OutlinePoint[]): string[] {
  return points.flatMap(({ text, below }) => {
    const shown = pointsForOthers(below)
    const hadPoints = below.some((point) => isFilled(point.text))
    const isEmptied = HEADLINE.test(text) && hadPoints && !shown.some(isFilled)
    return privateMark(text) || isEmptied ? shown.filter((line) => !isFilled(line)) : [text, ...shown]
  })
}

/** A heading of a section, or an item that only names what its own items are about, as in "- **Ann**". */
const HEADLINE = /^(?:#{2,6}\s|\s*[-*+]\s+\*\*[^*\n]+\*\*:?\s*$)/

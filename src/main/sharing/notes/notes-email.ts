// The content of the email with a meeting's notes, which the gateway formats and sends. Long notes are shortened for
// it.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import type { NotesSections } from '../../../shared/contract/share.ts'
import type { InterfaceLanguage } from '../../../shared/interface-language.ts'
import { excerpt } from '../../../shared/text.ts'
import type { ActionRow, NotesParts } from './notes-parts.ts'
import { type PersonBlock, plainText, type SummaryPoint } from './summary-parts.ts'

const MOST_POINTS = 40
/** For the points, the part about each person and the open questions together. */
const MOST_LINES = 160
/** The points get at least this many lines, however long the other parts are. */
const LEAST_LINES = 60
const MOST_ITEMS = 40
const MOST_ACTIONS = 80
const MOST_PEOPLE = 20
const RECAP_CHARS = 1500
const NOTES_CHARS = 6000

/** The gateway defines the names of these fields. */
export interface NotesEmail {
  lang: InterfaceLanguage
  /** Only present when the email was translated, since the title of the shared page is not. */
  title?: string
  when: string
  attendees: string[]
  recap?: string
  summary: SummaryPoint[]
  by_person?: PersonBlock[]
  decisions: string[]
  open_questions?: string[]
  actions: ActionRow[]
  follow_ups: string[]
  my_notes?: string
}

interface Heading {
  lang: InterfaceLanguage
  when: string
  attendees: string[]
}

/** Returns the content of the email. `notes` are the user's own notes, or an empty text if they are not to be sent. */
export function notesEmail(
  meeting: Pick<MeetingRecord, 'followUps'>,
  parts: NotesParts,
  sections: NotesSections,
  notes: string,
  { lang, when, attendees }: Heading,
): NotesEmail {
  const { recap, points, people, decisions, openQuestions, actions } = parts
  const peopleLines = people.reduce((lines, { items }) => lines + 1 + items.length, 0)
  const budget = Math.max(LEAST_LINES, MOST_LINES - peopleLines - openQuestions.length)
  const followUps = meeting.followUps.map(plainText).filter((text) => text)
  return {
    lang,
    when,
    attendees,
    ...(sections.summary && recap && { recap: excerpt(recap, 0, RECAP_CHARS) }),
    summary: sections.summary ? fitPoints(points, MOST_POINTS, budget) : [],
    ...(sections.summary && people.length > 0 && { by_person: people.slice(0, MOST_PEOPLE) }),
    decisions: sections.decisions ? decisions.slice(0, MOST_ITEMS) : [],
    ...(sections.decisions &&
      openQuestions.length > 0 && { open_questions: openQuestions.slice(0, MOST_ITEMS) }),
    actions: sections.actions ? actions.slice(0, MOST_ACTIONS) : [],
    follow_ups: sections.followUps ? followUps.slice(0, MOST_ITEMS) : [],
    ...(notes && { my_notes: excerpt(withoutImages(notes), 0, NOTES_CHARS) }),
  }
}

/** Returns as many points as the lines allow. The last one may lose some of the points below it. */
function fitPoints(points: SummaryPoint[], mostPoints: number, mostLines: number): SummaryPoint[] {
  const fitting: SummaryPoint[] = []
  let lines = 0
  for (const { sub = [], ...point } of points.slice(0, mostPoints)) {
    if (lines >= mostLines) break
    const kept = sub.slice(0, mostLines - lines - 1)
    fitting.push(kept.length > 0 ? { ...point, sub: kept } : point)
    lines += 1 + kept.length
  }
  return fitting
}

function withoutImages(notes: string): string {
  return notes.replace(/!\[[^[\]]*\]\([^()]*\)/g, '')
}

// A meeting's finished minutes, taken apart for the page that is shared and for the e-mail.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import type { ActionRow } from './notes-email.ts'
import {
  BY_PERSON,
  DECISIONS,
  isCalled,
  KEY_POINTS,
  OPEN_QUESTIONS,
  type PersonBlock,
  personBlocks,
  plainPoints,
  plainText,
  recapOf,
  type SummaryPoint,
  type SummarySection,
  summarySections,
  topBullets,
  topicPoints,
} from './summary-parts.ts'

export interface NotesParts {
  /** The sections as they stand in the minutes: those about the matters, then those by person. */
  summarySections: SummarySection[]
  /** The same of what was decided, then of what stayed open. */
  decisionSections: SummarySection[]
  /** The headings are in words that nobody knows here, so decisions may stand among the other sections. */
  isUnclear: boolean
  recap: string
  points: SummaryPoint[]
  people: PersonBlock[]
  decisions: string[]
  openQuestions: string[]
  actions: ActionRow[]
}

/** `userName` is how the user's own action items call them. */
export function notesParts(
  meeting: Pick<MeetingRecord, 'summary' | 'actionItems' | 'waitingOn'>,
  userName: string,
): NotesParts {
  const sections = summarySections(meeting.summary ?? '')
  const take = (name: RegExp) => sections.filter((section) => isCalled(section, name))
  const [decided, byPerson, open] = [take(DECISIONS), take(BY_PERSON), take(OPEN_QUESTIONS)]
  const others = sections.filter((section) => ![...decided, ...byPerson, ...open].includes(section))

  const isKnown = (section: SummarySection) =>
    [DECISIONS, BY_PERSON, OPEN_QUESTIONS, KEY_POINTS].some((name) => isCalled(section, name))
  const preface = others.find(({ head }) => !head)
  const keyPoints = others.find((section) => isCalled(section, KEY_POINTS)) ?? others.find(({ head }) => head)
  const main = (keyPoints ?? preface)?.lines ?? []
  const points = topicPoints(main)
  return {
    summarySections: [...others, ...byPerson],
    decisionSections: [...decided, ...open],
    isUnclear: !sections.some(isKnown) && sections.filter(({ head }) => head).length > 1,
    recap: keyPoints && preface ? recapOf(preface.lines) : '',
    points: points.length > 0 ? points : plainPoints(main),
    people: byPerson.flatMap(({ lines }) => personBlocks(lines)),
    decisions: decided.flatMap(({ lines }) => topBullets(lines)),
    openQuestions: open.flatMap(({ lines }) => topBullets(lines)),
    actions: [...ownActions(meeting.actionItems, userName), ...meeting.waitingOn.flatMap(waitedFor)],
  }
}

function ownActions(items: string[], owner: string): ActionRow[] {
  const tasks = items.map(plainText).filter((task) => task)
  return tasks.map((task) => (owner ? { owner, task } : { task }))
}

const OWNER_CHARS = 40

/** "Tomas: send the offer" is up to Tomas; the colon of "Call Bo at 10:30" names nobody. */
function waitedFor(item: string): ActionRow[] {
  const text = plainText(item)
  const colon = text.search(/:(?![\d/])|：/)
  const [owner, task] = [text.slice(0, Math.max(colon, 0)).trim(), text.slice(colon + 1).trim()]
  if (owner && task && colon <= OWNER_CHARS) return [{ owner, task }]
  return text ? [{ task: text }] : []
}

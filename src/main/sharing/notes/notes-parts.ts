// Separates a meeting's summary into the parts that the user can choose from when they send notes.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import {
  BY_PERSON,
  DECISIONS,
  hasHeading,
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

export interface ActionRow {
  owner?: string
  task: string
}

export interface NotesParts {
  /**
   * The sections that belong to the summary, with their text as it is. Sections that are ordered by person come last.
   */
  summarySections: SummarySection[]
  /** The sections with decisions and then those with open questions, with their text as it is. */
  decisionSections: SummarySection[]
  /** No heading is known, as in an unusual language. The decisions may then be in any of the `summarySections`. */
  isUnclear: boolean
  /** The paragraph before the first heading, or an empty text. */
  recap: string
  /** The main points, for the email. */
  points: SummaryPoint[]
  people: PersonBlock[]
  decisions: string[]
  openQuestions: string[]
  actions: ActionRow[]
}

/** `userName` becomes the owner of the user's own action items. */
export function notesParts(
  meeting: Pick<MeetingRecord, 'summary' | 'actionItems' | 'waitingOn'>,
  userName: string,
): NotesParts {
  const sections = summarySections(meeting.summary ?? '')
  const take = (name: RegExp) => sections.filter((section) => hasHeading(section, name))
  const [decided, byPerson, open] = [take(DECISIONS), take(BY_PERSON), take(OPEN_QUESTIONS)]
  const others = sections.filter((section) => ![...decided, ...byPerson, ...open].includes(section))

  const isKnown = (section: SummarySection) =>
    [DECISIONS, BY_PERSON, OPEN_QUESTIONS, KEY_POINTS].some((name) => hasHeading(section, name))
  const preface = others.find(({ head }) => !head)
  const keyPoints =
    others.find((section) => hasHeading(section, KEY_POINTS)) ?? others.find(({ head }) => head)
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
    actions: [...actionsOfUser(meeting.actionItems, userName), ...meeting.waitingOn.flatMap(actionOfOthers)],
  }
}

function actionsOfUser(items: string[], owner: string): ActionRow[] {
  const tasks = items.map(plainText).filter((task) => task)
  return tasks.map((task) => (owner ? { owner, task } : { task }))
}

const OWNER_CHARS = 40

/** Reads a task that the user waits for. "Tomas: send the offer" names its owner, but "Call Bo at 10:30" doesn't. */
function actionOfOthers(item: string): ActionRow[] {
  const text = plainText(item)
  const colon = text.search(/:(?![\d/])|：/)
  const [owner, task] = [text.slice(0, Math.max(colon, 0)).trim(), text.slice(colon + 1).trim()]
  if (owner && task && colon <= OWNER_CHARS) return [{ owner, task }]
  return text ? [{ task: text }] : []
}

// Finds the recorded meeting that a message refers to, by its day, its people and its topic.

import type { MeetingListItem } from '../../../../shared/contract/meetings.ts'
import { dateWindow } from '../../../../shared/dates/date-window.ts'
import { isPlaceholderSpeaker } from '../../../../shared/meetings/placeholder-speakers.ts'
import { excerpt } from '../../../../shared/text.ts'
import { mentionsName } from '../../../../shared/words/mentions.ts'
import { nameFinder } from '../../../../shared/words/names-in-text.ts'
import { terms } from '../../../../shared/words/terms.ts'
import { asksForLatest, saysJustNow, speaksOfMeeting } from './meeting-words.ts'

export type Recorded = Pick<MeetingListItem, 'id' | 'title' | 'startedAt' | 'participants' | 'preview'>

/** `why` explains the choice to the model. */
export type MeantMeeting =
  { kind: 'one'; meeting: Recorded; why: string } | { kind: 'several'; meetings: Recorded[]; why: string }

const HOUR_MS = 60 * 60 * 1000
const DAY_MS = 24 * HOUR_MS
const JUST_NOW_MS = 6 * HOUR_MS
/** A reply can have only three chips. */
const MOST_OFFERED = 3

/** Returns null when the message refers to no meeting, or to a day without meetings. */
export function whichMeeting(message: string, meetings: Recorded[], now = Date.now()): MeantMeeting | null {
  if (!speaksOfMeeting(message)) return null
  const newestFirst = meetings
    .filter(({ startedAt }) => !Number.isNaN(Date.parse(startedAt)))
    .sort((one, other) => startOf(other) - startOf(one))
  const { pool, narrowedBy } = poolFor(message, newestFirst, now)
  if (pool.length === 0) return null
  if (pool.length === 1) return one(pool[0]!, `the only meeting ${narrowedBy || 'that fits'}`)

  const names = namesIn(message, pool)
  const asked = topicOf(message)
  const fits = pool
    .map((meeting) => fitOf(meeting, asked, names, now))
    .sort((one, other) => other.score - one.score)
  const [best, second] = fits as [Fit, Fit]
  if (asksForLatest(message)) {
    const latest = latestOf(fits, names)
    if (latest) return one(latest.meeting, ['the most recent meeting', ...latest.why].join(', '))
  }
  const lead = best.score - second.score
  const [enough, ahead] = narrowedBy ? [2, 1.5] : [3, 2]
  if (best.score >= enough && lead >= ahead) {
    return one(best.meeting, [narrowedBy, ...best.why].filter(Boolean).join(', '))
  }
  const ofLastDay = pool.filter((meeting) => now - startOf(meeting) <= DAY_MS)
  if (!narrowedBy && names.length === 0 && best.score <= 1.5 && ofLastDay.length === 1) {
    return one(ofLastDay[0]!, 'the only meeting of the last day')
  }
  return several(fits, pool)
}

/** Whether a message that was written during a meeting refers to an earlier one, by its time, its people or its title. */
export function meansEarlier(message: string, meetings: Recorded[], now = Date.now()): boolean {
  const window = dateWindow(message, now)
  if ((window && window.to < now) || asksForLatest(message)) return true
  const names = namesIn(message, meetings)
  const asked = topicOf(message)
  // A single word of a title, such as "price", may come up in any meeting.
  return meetings.some((meeting) => fitOf(meeting, asked, names, now).said > 1)
}

function one(meeting: Recorded, why: string): MeantMeeting {
  return { kind: 'one', meeting, why }
}

/** For "the last call with Ann": the newest of the meetings that fit best. Null when Ann was in none of them. */
function latestOf(fits: Fit[], names: string[]): Fit | null {
  const most = Math.max(...fits.map(({ said }) => said))
  if (most === 0 && names.length > 0) return null
  const fitting = fits.filter(({ said }) => said === most)
  return fitting.reduce((latest, fit) => (startOf(fit.meeting) > startOf(latest.meeting) ? fit : latest))
}

function several(fits: Fit[], pool: Recorded[]): MeantMeeting {
  const least = Math.max(1, fits[0]!.score - 2)
  const likely = fits.filter(({ score }) => score >= least).map(({ meeting }) => meeting)
  if (likely.length > 1) {
    return {
      kind: 'several',
      meetings: likely.slice(0, MOST_OFFERED),
      why: 'several recent meetings fit',
    }
  }
  return { kind: 'several', meetings: pool.slice(0, MOST_OFFERED), why: 'no date, name or topic narrows it' }
}

const startOf = ({ startedAt }: Recorded) => Date.parse(startedAt)

/** The meetings of the time that the message names, or all meetings if it names none. */
function poolFor(message: string, meetings: Recorded[], now: number) {
  const window = dateWindow(message, now)
  if (window) {
    const pool = meetings.filter(
      (meeting) => window.from <= startOf(meeting) && startOf(meeting) <= window.to,
    )
    return { pool, narrowedBy: window.hint }
  }
  const recent = saysJustNow(message)
    ? meetings.filter((meeting) => now - startOf(meeting) <= JUST_NOW_MS)
    : []
  if (recent.length > 0) return { pool: recent, narrowedBy: 'in the last few hours' }
  return { pool: meetings, narrowedBy: '' }
}

interface Fit {
  meeting: Recorded
  score: number
  /** How well the title and the people of the meeting match the message. */
  said: number
  why: string[]
}

const NAME_WEIGHT = 3
const MOST_TOPIC_WEIGHT = 4

function fitOf(meeting: Recorded, asked: Set<string>, names: string[], now: number): Fit {
  const { title, preview = '', participants } = meeting
  const named = names.filter((name) => [title, ...participants].some((text) => mentionsName(text, name)))
  const sharedWith = (text: string) => [...topicOf(text)].filter((term) => asked.has(term)).length
  const topic = sharedWith(`${title} ${preview}`)
  const age = now - startOf(meeting)
  const recency = age <= DAY_MS ? 1 : age <= 7 * DAY_MS ? 0.5 : 0
  return {
    meeting,
    said: named.length * NAME_WEIGHT + sharedWith(title),
    score: named.length * NAME_WEIGHT + Math.min(topic, MOST_TOPIC_WEIGHT) + recency,
    why: [...named.map((name) => `with ${name}`), ...(topic > 0 ? ['topic words match'] : [])],
  }
}

/** Words that are common in questions about meetings and say nothing about the topic. */
const NO_TOPIC = new Set(
  (
    'meeting meetings call summary recap note notes action items item decided decide decision discuss discussed ' +
    'talk talked said say tell show last yesterday today 会议 开会 讨论 这个 那个 上次 刚才 昨天 今天 总结 纪要 内容 决定 结论 说了 讲了 哪个'
  ).split(' '),
)

/** In a long message, such as one with a pasted text, only the beginning says what the user wants. */
const TOPIC_CHARS = 1000

function topicOf(text: string): Set<string> {
  return new Set(terms(excerpt(text, 0, TOPIC_CHARS)).filter((term) => !NO_TOPIC.has(term)))
}

/** A capitalised word that is not the first of a sentence. */
const CAPITALIZED = /(?<!^|[.!?:] )\b[A-Z][a-z]{2,}\b/g
const NO_NAMES = new Set(
  'Meeting Call Summary Yesterday Today Monday Tuesday Wednesday Thursday Friday Saturday Sunday'.split(' '),
)

const LONGEST_NAME = 80

/** The names in a message: people of these meetings, names in their titles, and any name after "with". */
function namesIn(message: string, meetings: Recorded[]): string[] {
  const people = [...new Set(meetings.flatMap(({ participants }) => participants))]
    .filter((name) => name.length < LONGEST_NAME && !isPlaceholderSpeaker(name))
    .map((name) => ({ name, aliases: [], kind: 'person' }))
  const given = new Map(people.map((person) => [person, person.name.trim().split(/\s+/)[0]!]))
  const named = [...nameFinder(people, given)(message).keys()].map(({ name }) => name)
  const words = new Set(message.match(CAPITALIZED))
  const isName = (word: string) =>
    !NO_NAMES.has(word) &&
    !named.some((name) => mentionsName(name, word)) &&
    (message.includes(`with ${word}`) || meetings.some(({ title }) => mentionsName(title, word)))
  return [...named, ...[...words].filter(isName)]
}

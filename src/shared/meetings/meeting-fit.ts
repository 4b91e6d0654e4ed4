// How well a recorded meeting fits a message: by the people whom both name, by what both are about, and by its age.

import type { MeetingListItem } from '../contract/meetings.ts'
import { withoutDays } from '../dates/date-window.ts'
import { excerpt } from '../text.ts'
import { mentionsName } from '../words/mentions.ts'
import { nameFinder } from '../words/names-in-text.ts'
import { terms } from '../words/terms.ts'
import { isPlaceholderSpeaker } from './placeholder-speakers.ts'

export type Recorded = Pick<MeetingListItem, 'id' | 'title' | 'startedAt' | 'participants' | 'preview'>

export const startTime = ({ startedAt }: Recorded) => Date.parse(startedAt)

const DAY_MS = 24 * 60 * 60 * 1000

export interface Fit {
  meeting: Recorded
  score: number
  /** How well the title and the people of the meeting match the message. */
  said: number
  why: string[]
}

const NAME_WEIGHT = 3
const MOST_TOPIC_WEIGHT = 4

/** What a message says about a meeting: the names in it, all its words, and those that aren't among the names. */
interface AskedFor {
  names: string[]
  topic: Set<string>
  others: Set<string>
}

export function fitOf(meeting: Recorded, { names, topic: asked, others }: AskedFor, now: number): Fit {
  const { title, preview = '', participants } = meeting
  const named = names.filter((name) => [title, ...participants].some((text) => mentionsName(text, name)))
  const topic = sharedTerms(asked, `${title} ${preview}`)
  const age = now - startTime(meeting)
  const recency = age <= DAY_MS ? 1 : age <= 7 * DAY_MS ? 0.5 : 0
  return {
    meeting,
    said: named.length * NAME_WEIGHT + sharedTerms(others, title),
    score: named.length * NAME_WEIGHT + Math.min(topic, MOST_TOPIC_WEIGHT) + recency,
    why: [...named.map((name) => `with ${name}`), ...(topic > 0 ? ['topic words match'] : [])],
  }
}

/** Words that are common in questions about meetings and say nothing about the topic. */
const NO_TOPIC = new Set(
  (
    'meeting meetings call summary recap note notes action items item decided decide decision discuss discussed ' +
    'talk talked said say tell show last previous time session conversation discussion agree agreed just morning 会上 会里 那场 这场 个会 要里 会议 开会 讨论 这个 那个 上次 刚才 总结 纪要 内容 决定 结论 说了 讲了 哪个'
  ).split(' '),
)

/** In a long message, such as one with a pasted text, only the beginning says what the user wants. */
const TOPIC_CHARS = 1000

/** What a message is about, besides its days. */
export const topicAsked = (message: string) => topicOf(withoutDays(excerpt(message, 0, TOPIC_CHARS)))

/** The same without the names: "the last call with Ann" needn't have her name in its title. */
export function topicBesides(names: string[], message: string): Set<string> {
  const named = topicOf(names.join(' '))
  return new Set([...topicAsked(message)].filter((term) => !named.has(term)))
}

/** Kinds of meetings, since a title may be in another language than the question. */
const KINDS: [RegExp, string][] = [
  [/\b(?:1:1s?|one-on-one)\b|一对一/gi, ' one-on-one '],
  [/\bweekly\b|周例?会|例会/gi, ' weekly '],
  [/\bstand-?up\b|[晨站]会/gi, ' standup '],
  [/\binterview\b|面试/gi, ' interview '],
  [/\breview\b|评审/gi, ' review '],
]

/** Whether somebody who asks for a meeting says of which kind it was. */
export const namesKind = (words: string) => KINDS.some(([kind]) => words.search(kind) >= 0)

export function topicOf(text: string): Set<string> {
  const named = KINDS.reduce((words, [kind, name]) => words.replace(kind, name), text)
  // "Stand-ups" is the same as "standup".
  const words = terms(named).map((term) => term.replaceAll('-', '').replace(/s$/, ''))
  return new Set(words.filter((term) => !NO_TOPIC.has(term)))
}

export function sharedTerms(asked: Set<string>, text: string): number {
  // Most questions name no topic, and there may be thousands of meetings.
  return asked.size === 0 ? 0 : [...topicOf(text)].filter((term) => asked.has(term)).length
}

/** A capitalised word that is not the first of a sentence, such as "Li". */
const CAPITALIZED = /(?<!^|[.!?:] )\b[A-Z][a-z]+\b/g
const NO_NAMES = ['Meeting', 'Call', 'Summary']

const LONGEST_NAME = 80

/** The names in a message: people of these meetings, names in their titles, and any name after "with". */
export function namesIn(message: string, meetings: Recorded[]): string[] {
  const people = [...new Set(meetings.flatMap(({ participants }) => participants))]
    .filter((name) => name.length < LONGEST_NAME && !isPlaceholderSpeaker(name))
    .map((name) => ({ name, aliases: [], kind: 'person' }))
  const given = new Map(people.map((person) => [person, person.name.trim().split(/\s+/)[0]!]))
  const named = [...nameFinder(people, given)(message).keys()].map(({ name }) => name)
  const words = new Set(withoutDays(message).match(CAPITALIZED))
  const isName = (word: string) =>
    !NO_NAMES.includes(word) &&
    !named.some((name) => mentionsName(name, word)) &&
    (message.includes(`with ${word}`) || meetings.some(({ title }) => mentionsName(title, word)))
  return [...named, ...[...words].filter(isName)]
}

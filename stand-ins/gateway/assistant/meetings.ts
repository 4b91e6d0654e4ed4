// Answers questions about a meeting from its summary, or from its transcript if it has no summary yet. `meeting` is always the
// text that the tool `read_meeting` returns.

import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { retold } from '../../../src/shared/dates/retold.ts'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { stripMoments } from '../../../src/shared/meetings/summary-anchors.ts'
import { findInMeeting, SUMMARY, speakerAskedFor } from '../answers/questions.ts'
import { findAnswer, speaksOf } from '../answers/search.ts'
import { languageFor } from '../answers/speech.ts'
import { call, doAndTell, type Move, resultOf } from './move.ts'
import { passagesIn } from './passages.ts'
import type { Talk } from './talk.ts'

const DAY_MS = 86_400_000

const MEANT = /MEETING (?:REFERENCE — RESOLVED: the user means|IN PROGRESS:) "[^"]*" \([^)]*?; id ([^\s)]+)\)/
const CANDIDATE = /^\[\d\] "(.*)" \(([^,)]+(?:, \d\d:\d\d)?)/gm

export const isInMeeting = ({ context }: Talk) => context.includes('MEETING IN PROGRESS: ')

/** Whether the application has found out which meeting the user means. */
export const meansMeeting = ({ context }: Talk) => context.includes('MEETING REFERENCE — RESOLVED: ')

/** Finds and reads the meeting that the user means, and then answers with the given function. */
export function withMeeting(answer: (meeting: string, talk: Talk) => Move) {
  return (talk: Talk): Move => {
    const meeting = talk.calls.find(({ name }) => name === 'read_meeting')?.result
    return meeting ? answer(meeting, talk) : findMeeting(talk)
  }
}

const MOST_READ = 5

/** Reads the meetings of the last eight days, the newest first, and then answers with the given function. */
export function withRecentMeetings(talk: Talk, answer: (meetings: string[]) => Move): Move {
  const list = resultOf(talk, 'list_recent_meetings')
  if (list === undefined) return call('list_recent_meetings', { limit: 15 })
  const ids = [...list.matchAll(/ — ([\d-]+) [\d:]+ \(id: (.*)\)$/gm)]
    .filter(([, day]) => Date.parse(day!) > Date.now() - 8 * DAY_MS)
    .map(([, , id]) => id!)
  const read = talk.calls.filter(({ name }) => name === 'read_meeting')
  if (read.length > 0 || ids.length === 0) return answer(read.map(({ result }) => result))
  return ids.slice(0, MOST_READ).flatMap((id) => call('read_meeting', { id }))
}

function findMeeting(talk: Talk): Move {
  if (talk.context.includes('MEETING REFERENCE — NONE')) {
    return textIn(talk.language, {
      en: 'No meeting was recorded on that day.',
      zh: '那天没有会议记录。',
    })
  }
  if (talk.context.includes('MEETING REFERENCE — AMBIGUOUS')) {
    const buttons = [...talk.context.matchAll(CANDIDATE)].map(([, title, when]) => `>>> ${title} — ${when}`)
    return [
      textIn(talk.language, { en: 'Which meeting do you mean?', zh: '你指的是哪个会？' }),
      '',
      ...buttons,
    ].join('\n')
  }
  const id = meetingMeant(talk)
  if (id === undefined) return call('list_recent_meetings', { limit: 20 })
  if (id) return call('read_meeting', { id })
  return textIn(talk.language, {
    en: 'You have no recorded meetings yet. Press “Start meeting notes” on Home, or tell me to start recording.',
    zh: '还没有会议记录。点首页上的「开始记录会议」，或者跟我说「开始录音」。',
  })
}

/** The id of the meeting that the user means. Undefined if the meetings have to be listed first, and null if there are none. */
function meetingMeant(talk: Talk): string | null | undefined {
  const named = MEANT.exec(talk.context)?.[1]
  const list = resultOf(talk, 'list_recent_meetings')
  return named ?? (list === undefined ? undefined : meetingFor(talk.question, list))
}

/** The meeting whose title has the most words in common with the question, or else the newest. */
function meetingFor(question: string, list: string): string | null {
  const asked = question.toLowerCase()
  const meetings = [...list.matchAll(/^- (.*) — .* \(id: (.*)\)$/gm)].map(([, title = '', id]) => {
    const words = title.toLowerCase().match(/\p{Script=Han}{2}|[\p{L}\d]{4,}/gu) ?? []
    return { id: id!, shared: words.filter((word) => asked.includes(word)).length }
  })
  return meetings.toSorted((one, other) => other.shared - one.shared)[0]?.id ?? null
}

/** The answer from a meeting's summary, or else from its transcript; null if neither has one. */
export function answerFrom(meeting: string, { question, language }: Talk): string | null {
  const [notes = '', spoken] = meeting.split(/^## Transcript.*\n/m)
  const fromNotes = () => answerFromSections(question, notes)
  const heard = spoken && `TRANSCRIPT:\n${spoken.replace(/^> ?/gm, '')}`
  const fromSpeech = () => (heard && findInMeeting(question, heard)?.text) || null
  // A meeting that still runs has no summary and perhaps no title yet. What the user has noted isn't all that was said.
  if (!/^## Summary$/m.test(notes)) return fromSpeech() ?? fromNotes()
  const answer = fromNotes() ?? fromSpeech()
  return answer && `${from(titleOf(meeting), language)}\n\n${answer}`
}

const titleOf = (meeting: string) => /^# (.*)$/m.exec(meeting)?.[1] ?? ''

/** The beginning of an answer. The application then offers the meeting's page as the source. */
export const from = (title: string, language: InterfaceLanguage) =>
  textIn(language, { en: `From “${title}”:`, zh: `在「${title}」里：` })

const LISTS: [asks: RegExp, heading: RegExp][] = [
  [/deci(?:de|sion)|agreed?\b|决定|结论|定了/i, /^(?:Decisions|决定)/],
  [/action items?|to-?dos?|next steps|my tasks|行动项|待办|下一步/i, /^Action items/],
  [/\bopen\b|undecided|待定|没定/i, /^(?:Open Questions|待定)/],
  [/waiting|promise|they commit|答应|承诺|等谁/i, /^Waiting on/],
]

/** The sections of a meeting's summary, with the days as one would name them today. */
export function sectionsOf(meeting: string): { heading: string; text: string }[] {
  const [, started = ''] = /^Started: (.*)$/m.exec(meeting) ?? []
  const start = new Date(started)
  const isKnown = !Number.isNaN(start.getTime())
  const [, ...parts] = stripMoments(meeting).split(/^#{2,3} (.*)\n/m)
  return parts.flatMap((heading, at) => {
    if (at % 2 === 1) return []
    const text = parts[at + 1]!.trim()
    const told = isKnown ? retold(text, start) : text
    return [{ heading, text: told.replace(DAY, (day) => dayWords(day.trim(), languageFor(text))) }]
  })
}

/** In Chinese, a day in words has no spaces around it. */
const DAY = /(?:(?<=\p{Script=Han}) )?\b\d{4}-\d\d-\d\d\b(?: (?=\p{Script=Han}))?/gu

const dayWords = (day: string, language: InterfaceLanguage) => shortDateIn(language, `${day}T00:00`)

/** Finds whom a question such as "What did Tomas promise?" is about. */
const PERSON = /\bdid (\p{Lu}\p{L}+) |^(\p{Script=Han}{2,3})(?:说|答应|承诺)了/u

/** The answer from the sections of a meeting's summary; null if they say nothing about it. */
export function answerFromSections(question: string, meeting: string): string | null {
  const sections = sectionsOf(meeting)
  const [, topic] = /(?:\babout |关于)(.+?)(?:的|决定|[，。？?]|$)/i.exec(question) ?? []
  // A list is only quoted whole if it is about the topic.
  const isAll = !topic || speaksOf(topic, titleOf(meeting))
  const quoted = (list: string) =>
    (topic && findAnswer(topic, passagesIn(list))?.text) || (isAll ? list : null)
  const person = PERSON.exec(question)?.slice(1).find(Boolean)
  if (person && !speaksOf(person, meeting)) return null
  const said = saidBy(question, sections)
  if (said) return quoted(said)
  const [, wanted] = LISTS.find(([asks]) => asks.test(question)) ?? []
  const list = wanted && sections.find(({ heading, text }) => text && wanted.test(heading))?.text
  if (list) return quoted(list)
  const opening = sections.find(({ text }) => text)?.text ?? null
  if (SUMMARY.test(question)) return opening
  const found = findAnswer(
    question,
    sections.flatMap(({ heading, text }) => passagesIn(text, heading)),
  )
  return found?.text ?? (NO_TOPIC.test(question) ? opening : null)
}

/** "What did we say in yesterday's standup?" and 上次预算会定了什么 ask for the whole meeting. */
const NO_TOPIC =
  /^what (?:did we (?:say|decide|agree|discuss)|(?:was|were) (?:said|decided|the results?))(?: (?:in|at|on|of|yesterday|last)\b.*)?\W*$|(?:[讲聊谈定]了|决定了?)(?:什么|啥)\W*$/i

/** The list of what a person said or promised, if the summary has one and the question is about them. */
function saidBy(question: string, sections: { text: string }[]): string | undefined {
  const texts = sections.map(({ text }) => `${text}\n`).join('\n')
  const lists = new Map(
    [...texts.matchAll(/^- \*\*(.+)\*\*\n((?: +- .*\n?)+)/gm)].map(([, name, lines]) => [name!, lines!]),
  )
  const speaker = speakerAskedFor(question, [...lists.keys()])
  const [, lines] = [...lists].find(([name]) => speaker && name.includes(speaker)) ?? []
  return lines?.replace(/^ +/gm, '').trim()
}

export function changeSummary(talk: Talk, text: string): Move {
  const id = meetingMeant(talk)
  if (id === undefined) return call('list_recent_meetings', { limit: 20 })
  return id ? doAndTell(talk, 'update_meeting', { id, part: 'summary', text }) : findMeeting(talk)
}

/** The tasks of the user and those of others, as lines of a list. */
export function tasksFrom(meeting: string): { title: string; own: string[]; others: string[] } {
  const sections = sectionsOf(meeting)
  const lines = (name: string) =>
    sections.find(({ heading }) => heading === name)?.text.match(/^- .*/gm) ?? []
  return {
    title: titleOf(meeting),
    own: lines('Action items'),
    others: lines('Waiting on others'),
  }
}

// Answers questions about a meeting from its summary, or from its transcript if it has no summary yet. `meeting` is always the
// text that the tool `read_meeting` returns.

import { textIn } from '../../../src/shared/interface-language.ts'
import { stripMoments } from '../../../src/shared/meetings/summary-anchors.ts'
import { answerQuestion, SUMMARY, speakerAskedFor } from '../answers/questions.ts'
import { findAnswer } from '../answers/search.ts'
import { call, doAndTell, type Move, resultOf } from './move.ts'
import { passagesIn } from './passages.ts'
import type { Talk } from './talk.ts'

const MEANT = /MEETING (?:REFERENCE — RESOLVED: the user means|IN PROGRESS:) "[^"]*" \([^)]*?; id ([^\s)]+)\)/
const CANDIDATE = /^\[\d\] "(.*)" \(([^,)]+(?:, \d\d:\d\d)?)/gm

export const isInMeeting = ({ context }: Talk) => context.includes('MEETING IN PROGRESS: ')

/** Whether the application has found out which meeting the user means. */
export const meansMeeting = ({ context }: Talk) => context.includes('MEETING REFERENCE — RESOLVED: ')

export const aboutMeeting = withMeeting(answerFrom)

/** Finds and reads the meeting that the user means, and then answers with the given function. */
export function withMeeting(answer: (meeting: string, talk: Talk) => string) {
  return (talk: Talk): Move => {
    const meeting = resultOf(talk, 'read_meeting')
    return meeting ? answer(meeting, talk) : findMeeting(talk)
  }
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

function answerFrom(meeting: string, { question, language }: Talk): string {
  const title = /^# (.*)$/m.exec(meeting)?.[1] ?? ''
  const [, spoken] = meeting.split(/^## Transcript.*\n/m)
  if (spoken !== undefined)
    return answerQuestion(question, `TRANSCRIPT:\n${spoken.replace(/^> ?/gm, '')}`).text
  const answer = answerFromSections(question, meeting)
  return textIn(language, {
    en: answer ? `From “${title}”:\n\n${answer}` : `The notes of “${title}” say nothing about that.`,
    zh: answer ? `在「${title}」里：\n\n${answer}` : `「${title}」的纪要里没有提到。`,
  })
}

const LISTS: [asks: RegExp, heading: RegExp][] = [
  [/deci(?:de|sion)|agreed?\b|决定|结论|定了/i, /^(?:Decisions|决定)/],
  [/\bopen\b|undecided|待定|没定/i, /^(?:Open Questions|待定)/],
  [/action items?|to-?dos?|next steps|my tasks|行动项|待办|下一步/i, /^Action items/],
  [/waiting|promise|they commit|答应|承诺|等谁/i, /^Waiting on/],
]

export function sectionsOf(meeting: string): { heading: string; text: string }[] {
  const [, ...parts] = meeting.split(/^#{2,3} (.*)\n/m)
  return parts.flatMap((heading, at) => (at % 2 === 0 ? [{ heading, text: parts[at + 1]!.trim() }] : []))
}

/** The answer from the sections of a meeting's summary; null if they say nothing about it. */
export function answerFromSections(question: string, meeting: string): string | null {
  const sections = sectionsOf(meeting)
  const [, topic] = /\babout (.+)|关于(.+?)(?:的|决定|[，。？?])/i.exec(question) ?? []
  const said = saidBy(question, meeting)
  if (said) return (topic && findAnswer(topic, passagesIn(said))?.text) || said
  const [, wanted] = LISTS.find(([asks]) => asks.test(question)) ?? []
  const list = wanted && sections.find(({ heading, text }) => text && wanted.test(heading))?.text
  if (list) return (topic && findAnswer(topic, passagesIn(list))?.text) || list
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
  /^what (?:did we (?:say|decide|agree|discuss)|(?:was|were) (?:said|decided|the results?))(?: (?:in|at|on|of|yesterday|last)\b.*)?\W*$|(?:[说讲聊谈定]了|决定了?)(?:什么|啥)\W*$/i

/** The list of what a person said or promised, if the summary has one and the question is about them. */
function saidBy(question: string, meeting: string): string | undefined {
  const lists = new Map(
    [...meeting.matchAll(/^- \*\*(.+)\*\*\n((?: +- .*\n?)+)/gm)].map(([, name, lines]) => [name!, lines!]),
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
  const sections = sectionsOf(stripMoments(meeting))
  const lines = (name: string) =>
    sections.find(({ heading }) => heading === name)?.text.match(/^- .*/gm) ?? []
  return {
    title: /^# (.*)$/m.exec(meeting)?.[1] ?? '',
    own: lines('Action items'),
    others: lines('Waiting on others'),
  }
}

// For questions such as "what did we decide in yesterday's call?", tells the model which meeting the user means, or to
// ask them.

import type { BotMessage } from '../../../../shared/contract/bot-chat.ts'
import { calendarDateIn, timeOfDay } from '../../../../shared/dates/day-labels.ts'
import { type InterfaceLanguage, textIn } from '../../../../shared/interface-language.ts'
import type { Recorded } from '../../../../shared/meetings/meeting-fit.ts'
import { isLive } from '../../../../shared/meetings/meeting-status.ts'
import {
  type MeantMeetings,
  mayMeanMeetings,
  whichMeetings,
} from '../../../../shared/meetings/which-meetings.ts'
import { clip, inOneLine } from '../../../../shared/text.ts'
import { listMeetings } from '../../../meetings/meeting-store.ts'
import { askedTogether } from '../../conversation/still-attached.ts'
import { findMeeting } from '../../tools/meeting-tools.ts'
import { handOffSlots } from './hand-off-slots.ts'

/** The running meeting is among this many of the newest. */
const NEWEST = 20

/** Returns a text for the model, which is empty when the newest row doesn't refer to a meeting. */
export async function meetingReference(
  rows: readonly BotMessage[],
  language: InterfaceLanguage,
): Promise<string> {
  const handed = askedTogether(rows).find(({ handedMeeting }) => handedMeeting)?.handedMeeting
  if (handed) return blockForHanded(handed, language)
  const message = rows.at(-1)!.content.trim()
  if (!message) return ''
  const running = (await listMeetings(NEWEST)).find((meeting) => isLive(meeting))
  const { suggestions = [] } = rows.findLast(({ role }) => role === 'assistant') ?? {}
  const option = pickedFrom(suggestions, message)
  // Reading all meetings takes a while after some years, and few messages are about one.
  if (option || mayMeanMeetings(message, running)) {
    const meetings = (await listMeetings()).filter((meeting) => !isLive(meeting))
    const meant = (option && meantBy(option, meetings)) || whichMeetings(message, meetings, running)
    if (meant) return blockFor(meant, language)
  }
  return running ? blockForRunning(running, language) : ''
}

async function blockForHanded(id: string, language: InterfaceLanguage): Promise<string> {
  const meeting = await findMeeting(id)
  // Another one may have the same name.
  if (!meeting)
    return blockFor({ kind: 'none', meetings: [], why: 'what they have handed over is deleted' }, language)
  const why = 'the user has handed it over on its page'
  const reference = blockFor({ kind: 'these', meetings: [meeting], why }, language)
  return [reference, handOffSlots(meeting)].filter(Boolean).join('\n')
}

/** During a meeting, a question such as "what did they promise?" is about that meeting. */
function blockForRunning(meeting: Recorded, language: InterfaceLanguage): string {
  return `MEETING IN PROGRESS: ${described(meeting, language)} is being recorded right now. Questions about "the meeting", about what was said "so far" or by "them" are about THIS meeting, unless the user's words name another: call read_meeting with that id, which has what was said until now. ${UNLESS}`
}

/** Returns the option that the user has picked, by tapping one of the offered chips or typing its number. */
function pickedFrom(offered: string[], message: string): string | undefined {
  const [, number] = /^第?\s*([1-9])\s*(?:个会?|号|[.)])?$/.exec(message) ?? []
  // "Oct 12" also contains "Oct 1".
  const named =
    offered.find((label) => label === message) ??
    offered.find((label) => label.startsWith(message) || message.includes(label))
  return number ? offered[Number(number) - 1] : named
}

function meantBy(option: string, meetings: Recorded[]): MeantMeetings | null {
  const fitting = labelled(option, meetings)
  if (fitting.length > 1)
    return { kind: 'oneOf', meetings: fitting, why: 'several fit the button they picked' }
  const why = 'the user picked it from the options just offered'
  return fitting.length > 0 ? { kind: 'these', meetings: fitting, why } : null
}

/** A reply can have only three chips. */
const MOST_OFFERED = 3

/** The meetings that a chip may stand for: several only if its label doesn't tell them apart. */
function labelled(option: string, meetings: Recorded[]): Recorded[] {
  const titled = meetings.filter((meeting) => option.startsWith(titleOf(meeting)))
  // Meetings of a series have the same title, so the date decides between them. "Client call — Oct 7" also begins with "Client".
  const ofThatDay = titled.filter((meeting) => datesOf(meeting).some((date) => option.endsWith(`— ${date}`)))
  const longest = Math.max(...ofThatDay.map((meeting) => titleOf(meeting).length))
  const dated = ofThatDay.filter((meeting) => titleOf(meeting).length === longest)
  const fitting = dated.length > 0 ? dated : titled.filter((meeting) => titleOf(meeting) === option)
  // Two parts of a meeting have the same title and day, so only a label with the time tells which of them was tapped.
  const areApart = new Set(fitting.map((meeting) => datesOf(meeting)[1])).size > 1
  return areApart ? fitting.slice(0, MOST_OFFERED) : [...fitting, ...titled].slice(0, 1)
}

const PARTICIPANTS = 3
const NAME_CHARS = 60
/** The title and the date have to fit on one chip. */
const TITLE_CHARS = 60

/** The meeting was only found by a few patterns, and "this call" might mean a function call, for example. */
const UNLESS = 'Ignore this when their words are not about a recorded meeting.'

function blockFor({ kind, meetings, why }: MeantMeetings, language: InterfaceLanguage): string {
  if (kind === 'none') {
    return `MEETING REFERENCE — NONE: ${why}. Say so instead of answering from another meeting. ${UNLESS}`
  }
  if (kind === 'these' && meetings.length > 1) {
    const all = meetings.map((meeting) => described(meeting, language)).join(' and ')
    return `MEETING REFERENCE — RESOLVED: the user means ${all} — ${why}. Answer about THESE meetings (read_meeting with each id when you need their content) and say which of them each point is from. Do not ask which meeting. ${UNLESS}`
  }
  if (kind === 'these') {
    return `MEETING REFERENCE — RESOLVED: the user means ${described(meetings[0]!, language)} — ${why}. Answer about THIS meeting (read_meeting with that id when you need its content) and name it in passing in your first sentence (e.g. "昨天和客户的会上…" / "In Thursday's call with the client…") so a wrong pick is easy to spot. Do not ask which meeting. ${UNLESS}`
  }
  const days = new Set(meetings.map((meeting) => `${titleOf(meeting)} — ${datesOf(meeting)[0]}`))
  const date = days.size < meetings.length ? 'the date with the time, as above' : 'the date'
  return [
    `MEETING REFERENCE — AMBIGUOUS (${why}): the user refers to a meeting that could be any of:`,
    ...meetings.map((meeting, at) => `[${at + 1}] ${described(meeting, language)}`),
    `Do NOT answer the question yet, unless their words already say which one. Ask which one in ONE short sentence and offer each candidate as a ">>> " button whose label is exactly the title followed by " — " and ${date} (no other buttons). Once they pick, answer in full. ${UNLESS}`,
  ].join('\n')
}

function described(meeting: Recorded, language: InterfaceLanguage): string {
  const people = meeting.participants
    .slice(0, PARTICIPANTS)
    .map((name) => clip(inOneLine(name), NAME_CHARS))
    .join(', ')
  const [, english, , chinese] = datesOf(meeting)
  const when = [textIn(language, { en: english, zh: chinese }), people].filter(Boolean).join(', ')
  return `"${titleOf(meeting)}" (${when}; id ${meeting.id})`
}

/** The title is put in quotation marks. It may come from an invitation and must not close them itself. */
function titleOf({ title }: Recorded): string {
  return clip(inOneLine(title).replaceAll('"', '”'), TITLE_CHARS)
}

/** The date in all forms that a chip may have: with and without the time, in English and in Chinese. Earlier years are named. */
function datesOf({ startedAt }: Recorded): string[] {
  const start = new Date(startedAt)
  if (Number.isNaN(start.getTime())) return []
  const [day, chineseDay, time] = [
    calendarDateIn('en', startedAt),
    calendarDateIn('zh', startedAt),
    timeOfDay(start),
  ]
  return [day, `${day}, ${time}`, chineseDay, `${chineseDay} ${time}`]
}

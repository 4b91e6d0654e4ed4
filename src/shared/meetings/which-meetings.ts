// Finds the recorded meetings that a message refers to, by their days, their people and their titles. The assistant asks for them
// in the chat, and so does a question that is asked during a meeting.

import { dateWindow, isInWindow, pastDays, withoutDays } from '../dates/date-window.ts'
import { dayOf } from '../dates/days.ts'
import { seriesKey } from '../text.ts'
import { mentionsName } from '../words/mentions.ts'
import {
  type Fit,
  fitOf,
  namesIn,
  namesKind,
  type Recorded,
  sharedTerms,
  startTime,
  topicAsked,
  topicBesides,
  topicOf,
} from './meeting-fit.ts'
import {
  isAboutPlans,
  latestAskedFor,
  meansAll,
  meetingSpokenOf,
  namesVagueTime,
  saysJustNow,
  saysLastTime,
  severalAskedFor,
} from './meeting-words.ts'

export interface MeantMeetings {
  /** The user means all of `meetings`, or one of them, or there is none from the days that they name. */
  kind: 'these' | 'oneOf' | 'none'
  meetings: Recorded[]
  /** Explains the choice to the model. */
  why: string
}

const HOUR_MS = 60 * 60 * 1000
const DAY_MS = 24 * HOUR_MS
const JUST_NOW_MS = 6 * HOUR_MS
/** A reply can have only three chips. */
const MOST_OFFERED = 3
const MOST_MEANT = 5

/** The meeting that is being recorded. Words without a hint at an earlier one are about this one. */
type Running = Pick<Recorded, 'id' | 'title'>

/** What a message says about the meetings that it refers to. */
interface Asked {
  message: string
  /** The words for the meeting, such as "the pricing call"; empty when the message only names days. */
  spokenOf: string
  days: Days | null
  names: string[]
  running?: Running
  now: number
}

/** Whether a message may refer to earlier meetings. Without them, `whichMeetings` can't tell more. */
export function mayMeanMeetings(message: string, running?: Running, now = Date.now()): boolean {
  return wordsForMeeting(message, running, now) !== null || daysIn(message, now) !== null
}

function wordsForMeeting(message: string, running: Running | undefined, now: number): string | null {
  return meetingSpokenOf(message, now) ?? (running && saysLastTime(message) ? '' : null)
}

/** Returns null when the message refers to no earlier meeting. */
export function whichMeetings(
  message: string,
  meetings: Recorded[],
  running?: Running,
  now = Date.now(),
): MeantMeetings | null {
  const days = daysIn(message, now)
  const spokenOf = wordsForMeeting(message, running, now)
  if (!days && (spokenOf === null || namesVagueTime(message))) return null
  const newestFirst = meetings
    .filter(({ id, startedAt }) => id !== running?.id && !Number.isNaN(Date.parse(startedAt)))
    .sort((one, other) => startTime(other) - startTime(one))
  const names = namesIn(message, newestFirst)
  const askedFor = { names, topic: topicAsked(message), others: topicBesides(names, message) }
  const fits = newestFirst.map((meeting) => fitOf(meeting, askedFor, now))
  const fromThen = days ? fits.filter(({ meeting }) => days.have(startTime(meeting))) : fits
  // "Yesterday's design review" doesn't say that this was a meeting.
  const isTitled =
    days !== null && !days.areToday && !isAboutPlans(message) && fromThen.some(({ said }) => said > 1)
  if (fits.length === 0 || (spokenOf === null && !isTitled)) return null

  const asked = { message, spokenOf: spokenOf ?? message, days, names, running, now }
  if (running && !meansEarlier(asked, newestFirst)) return null
  // Over many meetings, the assistant does better with its search.
  if (spokenOf === '' && !running && fromThen.length > MOST_OFFERED) return null

  // "What did Lena say yesterday?" doesn't mean "1:1 with Lena" if that was on Monday.
  const isCalledSo = titleTest(asked.spokenOf, names)
  const calledSo = fits.filter(isCalledSo)
  if (days && fromThen.length === 0) return noneFrom(days, fits, isCalledSo)
  if (days && calledSo.length > 0 && !fromThen.some(isCalledSo)) {
    // It was on another day, or has another title.
    return oneOf(
      [...nearest(days, calledSo).slice(0, 2), ...fromThen],
      `no meeting with this title is from ${days.hint}`,
    )
  }
  return allMeant(asked, fromThen) ?? oneMeant(asked, fromThen)
}

/** Returns a function that tells whether the title of a meeting has one of these words, other than the names among them. */
function titleTest(words: string, names: string[] = []): (fit: Fit) => boolean {
  const asked = topicBesides(names, words)
  return ({ meeting }) => sharedTerms(asked, meeting.title) > 0
}

function noneFrom(days: Days, fits: Fit[], isCalledSo: (fit: Fit) => boolean): MeantMeetings {
  const why = `no meeting was recorded on the days asked about: ${days.hint}`
  const others = fits.filter((fit) => fit.said > 1 || isCalledSo(fit))
  return others.length > 0
    ? oneOf(nearest(days, others), `${why}; these fit otherwise`)
    : { kind: 'none', meetings: [], why }
}

/** Sorts meetings by how close they are to these days: people remember the wrong day, but hardly the wrong month. */
function nearest({ from }: Days, fits: Fit[]): Fit[] {
  const distance = ({ meeting }: Fit) => Math.abs(startTime(meeting) - from)
  return fits.toSorted((one, other) => distance(one) - distance(other))
}

/** For messages about several meetings, such as "the last two calls" and "what did we decide yesterday?". */
function allMeant({ message, spokenOf, days, running }: Asked, newestFirst: Fit[]): MeantMeetings | null {
  // "Last week's meetings" are all of that week, and not the last few.
  const several = severalAskedFor(days ? withoutDays(message) : message)
  if (several) {
    const chosen = called(several.words, newestFirst, running).slice(0, Math.min(several.count, MOST_MEANT))
    return these(chosen, `the last ${chosen.length} of them, newest first`)
  }
  if (!days || (spokenOf !== '' && !meansAll(message))) return null
  if (newestFirst.length <= MOST_MEANT) return these(newestFirst, days.hint)
  const likeliest = called(spokenOf, newestFirst, running).toSorted((one, other) => other.score - one.score)
  const chosen = likeliest.slice(0, MOST_MEANT)
  return these(chosen, `${days.hint}: the likeliest ${chosen.length} of ${newestFirst.length}`)
}

function oneMeant(
  { message, spokenOf, days, names, running, now }: Asked,
  newestFirst: Fit[],
): MeantMeetings | null {
  const isJustNow = !days && saysJustNow(message)
  const justNow = newestFirst.filter(({ meeting }) => isJustNow && now - startTime(meeting) <= JUST_NOW_MS)
  const narrowedBy = days?.hint ?? (justNow.length > 0 ? 'the last few hours' : '')
  const pool = justNow.length > 0 ? justNow : newestFirst
  if (pool.length === 1)
    return these(pool, narrowedBy ? `the only meeting from ${narrowedBy}` : 'the only meeting that fits')

  const latest = latestAskedFor(message) ?? (running && saysLastTime(message) ? '' : null)
  if (latest !== null) {
    const isCalledSo = names.length === 0 && (running || topicOf(latest).size > 0)
    const meant = isCalledSo ? called(latest, pool, running)[0]! : latestOf(pool, names)
    if (meant) return these([meant], ['the most recent meeting', ...meant.why].join(', '))
  }

  const fits = pool.toSorted((one, other) => other.score - one.score)
  const [best, second] = fits as [Fit, Fit]
  const [enough, ahead] = narrowedBy ? [2, 1.5] : [3, 2]
  const isBest = best.score >= enough && best.score - second.score >= ahead
  // "Yesterday's standup" and "our 1:1" name the meeting, if no other has such a title.
  const calledSo = pool.filter(titleTest(spokenOf))
  const meant = calledSo.length === 1 ? calledSo[0] : isBest && best
  if (meant) return these([meant], [narrowedBy, ...meant.why].filter(Boolean).join(', '))

  const ofLastDay = pool.filter(({ meeting }) => now - startTime(meeting) <= DAY_MS)
  const isAnyMeeting = names.length === 0 && !namesKind(spokenOf) && topicOf(spokenOf).size === 0
  if (!narrowedBy && isAnyMeeting && best.score <= 1.5 && ofLastDay.length === 1) {
    return these(ofLastDay, 'the only meeting of the last day')
  }
  const titled = !days && calledSo.length > 1 ? fits.filter((fit) => calledSo.includes(fit)) : fits
  // Of a long series, the one that is meant may not even be among those offered.
  if (titled !== fits && titled.length > MOST_OFFERED) return null
  const likely = titled.filter(({ score }) => score >= Math.max(1, best.score - 2))
  const areLikely = likely.length > 1
  // Nor may it be among the newest three of a month.
  if (days && !running && (areLikely ? likely : pool).length > MOST_OFFERED) return null
  if (areLikely) return oneOf(likely, 'several recent meetings fit')
  return oneOf(pool, narrowedBy ? `several are from ${narrowedBy}` : 'no date, name or topic narrows it')
}

function these(fits: Fit[], why: string): MeantMeetings {
  return { kind: 'these', meetings: fits.map(({ meeting }) => meeting), why }
}

function oneOf(fits: Fit[], why: string): MeantMeetings {
  return { kind: 'oneOf', meetings: fits.slice(0, MOST_OFFERED).map(({ meeting }) => meeting), why }
}

interface Days {
  from: number
  have: (at: number) => boolean
  hint: string
  areToday: boolean
}

/** The days that a message names. "Tuesday's call", said on a Tuesday, may also be that of a week ago. */
function daysIn(message: string, now: number): Days | null {
  const window = dateWindow(message, now)
  if (!window) return null
  const [phrase] = pastDays(message, now)
  const isWeekdayNow = phrase?.said.weekday !== undefined && phrase.from === dayOf(now)
  return {
    from: window.from,
    have: (at) => isInWindow(window, at) || (isWeekdayNow && isInWindow(window, at + 7 * DAY_MS)),
    hint: window.hint,
    areToday: window.hint === 'today',
  }
}

/** Whether a message that was written during a meeting refers to an earlier one, by its time, its people or its title. */
function meansEarlier({ message, spokenOf, days, names, running }: Asked, meetings: Recorded[]): boolean {
  if (days && !days.areToday) return true
  if (severalAskedFor(message) || latestAskedFor(message) || saysLastTime(message)) return true
  const own = topicOf(running?.title ?? '')
  const asked = [...topicAsked(spokenOf)].filter((term) => !own.has(term))
  const people = names.filter((name) => SAYS_WITH.some((word) => message.includes(word + name)))
  return meetings.some(({ title, participants }) => {
    const titled = topicOf(title)
    return (
      asked.some((term) => titled.has(term)) ||
      people.some((name) => [title, ...participants].some((text) => mentionsName(text, name)))
    )
  })
}

const SAYS_WITH = ['with ', '跟', '和', '与']

/** Those of the meetings that these words call by their titles. If none is, those of the same series as the running one. */
function called(words: string, fits: Fit[], running?: Running): Fit[] {
  const asked = topicAsked(words)
  const shared = new Map(fits.map((fit) => [fit, sharedTerms(asked, fit.meeting.title)]))
  const most = Math.max(...shared.values())
  if (most > 0) return fits.filter((fit) => shared.get(fit) === most)
  const key = seriesKey(running?.title ?? '')
  const series = key.length > 1 ? fits.filter(({ meeting }) => seriesKey(meeting.title) === key) : []
  return series.length > 0 ? series : fits
}

/** For "the last call with Ann": the newest of the meetings that fit best. Null when Ann was in none of them. */
function latestOf(newestFirst: Fit[], names: string[]): Fit | null {
  const most = Math.max(...newestFirst.map(({ said }) => said))
  if (most === 0 && names.length > 0) return null
  return newestFirst.find(({ said }) => said === most)!
}

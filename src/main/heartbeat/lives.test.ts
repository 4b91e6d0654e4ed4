// Plays weeks of lives that are unlike a life at the office. In each, the user makes promises in meetings, and does what Ombrel
// reminds them of. `npm run play-weeks` plays more weeks, and tells for each life what was said, what was missed, and why.

import { existsSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { counted } from '../../shared/counts.ts'
import { atLocal, dayOf, minutesOf, shiftDay, timeOfMinutes } from '../../shared/dates/days.ts'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { openLoop } from '../../testing/open-loop.ts'
import {
  beginLife,
  endLife,
  type PlayedEvent,
  type PlayedOmbrel,
  played,
  playMinute,
  sleepUntil,
  world,
} from '../../testing/played-ombrel.ts'
import { readData, storeMeeting } from '../../testing/stored-meeting.ts'
import type { FollowUpLoop } from '../followups/loop.ts'

useFreshHome()
useLocalPrograms()
afterEach(endLife)

const MINUTE_MS = 60_000
/** Nobody is greeted with a reminder, and the assistant needs a moment to word it. */
const FEWEST_MINUTES = 4
/** A Monday. */
const FIRST_DAY = '2027-02-01'

const WEEKS = Number(process.env.PLAYED_WEEKS ?? 1)

interface Life {
  name: string
  /** Days before the weeks that are played. */
  earlierDays?: number
  /** When the user is at the computer, such as "09:00-17:30". It is shut otherwise. */
  hoursOn(day: string): string[]
  /** When meetings begin in which the user promises something. */
  meetingsOn(day: string): string[]
  meetingMinutes: number
  /** After how many days a promise is due, for each promise in turn, and at what time if that was said. */
  due: [days: number, time?: string][]
  /** Where the user is. */
  zoneOn?(day: string): string
  settings?: { quietStart: number; quietEnd: number }
}

const weekday = (day: string) => new Date(atLocal(day)).getDay()
const isWorkday = (day: string) => weekday(day) % 6 !== 0
const dayNumber = (day: string) => Math.round((atLocal(day) - atLocal(FIRST_DAY)) / (24 * 60 * MINUTE_MS))

const NIGHT_SHIFTS: Life = {
  name: 'night shifts',
  // From Monday evening to Saturday morning.
  hoursOn: (day) => [
    ...(weekday(day) >= 2 ? ['00:00-06:00'] : []),
    ...(isWorkday(day) ? ['22:00-24:00'] : []),
  ],
  meetingsOn: (day) => [...(weekday(day) >= 2 ? ['02:00'] : []), ...(isWorkday(day) ? ['22:10'] : [])],
  meetingMinutes: 20,
  due: [[1], [2], [1, '05:30'], [3]],
  settings: { quietStart: 7, quietEnd: 15 },
}

const TWENTY_MINUTES: Life = {
  name: 'a parent with twenty minutes at a time',
  hoursOn: () => ['06:40-07:00', '08:10-08:30', '12:20-12:40', '20:30-20:50'],
  meetingsOn: (day) => (isWorkday(day) ? ['12:22'] : []),
  meetingMinutes: 10,
  due: [[1], [2], [1, '08:20'], [0, '20:45']],
}

const TRAVELLER: Life = {
  name: 'a traveller',
  hoursOn: (day) => (isWorkday(day) ? ['09:00-18:00'] : []),
  meetingsOn: (day) => (isWorkday(day) ? ['11:00', '15:00'] : []),
  meetingMinutes: 45,
  due: [[1], [3], [1, '10:00'], [2]],
  zoneOn: (day) => ['Europe/Berlin', 'America/New_York', 'Asia/Tokyo'][Math.floor(dayNumber(day) / 3) % 3]!,
}

const TWELVE_MEETINGS: Life = {
  name: 'twelve meetings a day',
  hoursOn: (day) => (isWorkday(day) ? ['08:00-20:00'] : []),
  meetingsOn: (day) =>
    isWorkday(day) ? Array.from({ length: 12 }, (_, at) => timeOfMinutes((8 + at) * 60)) : [],
  meetingMinutes: 50,
  due: [[1], [2], [1], [4], [1, '16:00'], [3], [7]],
}

const isAtWork = (day: string) => isWorkday(day) && (dayNumber(day) < 7 || dayNumber(day) >= 42)

const FIVE_WEEKS_AWAY: Life = {
  name: 'five weeks away',
  earlierDays: 42,
  hoursOn: (day) => (isAtWork(day) ? ['09:00-17:30'] : []),
  meetingsOn: (day) => (isAtWork(day) ? ['11:00'] : []),
  meetingMinutes: 45,
  due: [[2], [10], [42], [4]],
}

const FIVE_MINUTES: Life = {
  ...TWENTY_MINUTES,
  name: 'five minutes at a time',
  hoursOn: () => ['08:10-08:15', '12:30-12:35', '20:30-20:35'],
  meetingsOn: (day) => (isWorkday(day) ? ['12:20'] : []),
}

const BEFORE_NINE: Life = {
  name: 'work from five to nine',
  hoursOn: (day) => (isWorkday(day) ? ['05:00-08:45'] : []),
  meetingsOn: (day) => (isWorkday(day) ? ['07:00'] : []),
  meetingMinutes: 30,
  due: [[1], [2], [1, '08:30'], [3]],
}

const LIVES = [
  FIVE_MINUTES,
  BEFORE_NINE,
  NIGHT_SHIFTS,
  TWENTY_MINUTES,
  TRAVELLER,
  TWELVE_MEETINGS,
  FIVE_WEEKS_AWAY,
]

interface Promised {
  id: string
  what: string
  at: number
  dueDay: string
  deadline: number
}

let ombrel: PlayedOmbrel
let promises: Promised[]
/** When the user was at the computer and not in a meeting, by the minute. */
let free: Map<number, string>

async function live(life: Life): Promise<void> {
  const { zoneOn = AT_HOME } = life
  vi.stubEnv('TZ', zoneOn(FIRST_DAY))
  promises = []
  free = new Map()
  ombrel = await beginLife(atLocal(FIRST_DAY), { eventsOn: (day) => eventsOn(life, day) })
  if (life.settings) ombrel.changeSettings({ heartbeat: life.settings })
  for (let at = 0; at < (life.earlierDays ?? 0) + WEEKS * 7; at++) {
    const day = shiftDay(FIRST_DAY, at)
    vi.stubEnv('TZ', zoneOn(day))
    const asksAt = life.hoursOn(day).length > 0 ? atTime(day, life.hoursOn(day).at(-1)!.slice(0, 5)) : 0
    for (const hours of life.hoursOn(day)) {
      const [from, to] = hours.split('-').map((time) => atTime(day, time)) as [number, number]
      if (from > Date.now()) sleepUntil(from)
      if (from === asksAt) await ask(`What is the plan for ${day}?`)
      while (Date.now() < to) await liveMinute(life, day)
    }
  }
}

async function ask(question: string): Promise<void> {
  const chat = await ombrel.conversation()
  await chat.add({ role: 'user', content: question })
}

const AT_HOME = () => 'Europe/Berlin'

const atTime = (day: string, time: string) => atLocal(day, time === '24:00' ? 24 * 60 : minutesOf(time)!)

function eventsOn({ meetingsOn, meetingMinutes }: Life, day: string): PlayedEvent[] {
  return meetingsOn(day).map((time) => ({
    title: `Meeting at ${time}`,
    start: atTime(day, time),
    minutes: meetingMinutes,
  }))
}

async function liveMinute(life: Life, day: string): Promise<void> {
  const now = Date.now()
  const endOf = ({ start, minutes }: PlayedEvent) => start + minutes * MINUTE_MS
  const events = eventsOn(life, day)
  const ended = events.find((event) => endOf(event) === now)
  if (ended) endMeeting(life, ended)
  // Now and then, everybody looks away.
  world.isAway = new Date(now).getMinutes() % 15 === 14
  world.isInMeeting = events.some((event) => event.start <= now && now < endOf(event))
  if (!world.isInMeeting) free.set(now, day)
  clocks.set(now + MINUTE_MS, new Date(now + MINUTE_MS).toString().slice(0, 21))
  const before = played.said.length
  await playMinute()
  for (const { at } of played.said.slice(before)) await doWhatWasSaid(at)
}

/** The user has promised something, which Ombrel finds in the summary. */
function endMeeting({ due, zoneOn = AT_HOME }: Life, { start, title }: PlayedEvent): void {
  const [day, number] = [dayOf(start), promises.length]
  const [days, dueTime] = due[number % due.length]!
  const dueDay = shiftDay(day, days)
  const what = `Send ${NAMES[number % NAMES.length]} the ${THINGS[number % THINGS.length]} no. ${number}`
  const meetingId = `${day}/${timeOfMinutes(new Date(start).getHours() * 60).replace(':', '-')}-00_${number}`
  const times = { started_at: new Date(start), ended_at: new Date() }
  const spoken = `They spoke about number ${number}, looked at what is still missing, and agreed to go on as planned until all of it is done.`
  const summary = { summary: spoken, actionItems: [what], source: 'deepseek' }
  storeMeeting(meetingId, { title, ...times }, { 'finalize.json': summary })
  const id = `loop${String(number)
    .replace(/\d/g, (digit) => 'abcdefghij'[Number(digit)]!)
    .padStart(4, 'z')}`
  const links = { meetingId, actionKey: itemKey(what) }
  const evidence = [{ key: `meeting:${meetingId}`, label: `the meeting "${title}"`, at: start }]
  const fields = { id, what, due: dueDay, dueSource: 'stated', ...(dueTime && { dueTime }) } as const
  ombrel.changeLedger(({ loops, mined }) => {
    loops.push(openLoop(new Date().toISOString(), { ...fields, evidence, links }))
    mined[meetingId] = Date.now()
  })
  // What is due at ten is due at ten where the user is on that day.
  vi.stubEnv('TZ', zoneOn(dueDay))
  const deadline = atTime(dueDay, dueTime ?? '24:00')
  vi.stubEnv('TZ', zoneOn(day))
  promises.push({ id, what, at: Date.now(), dueDay, deadline })
}

const NAMES = ['Lena', 'Tom', 'Maya', 'Ines', 'Omar']
const THINGS = ['offer', 'contract', 'report', 'slides', 'agenda', 'budget', 'photos']

const remindedAt = ({ id }: Promised) => {
  const { raises } = loopOf(id)
  return raises[0]?.at
}
const loopOf = (id: string): FollowUpLoop => ombrel.readLedger().loops.find((loop) => loop.id === id)!

/** The user does what they were reminded of, and says so. */
async function doWhatWasSaid(at: number): Promise<void> {
  const { loops } = ombrel.readLedger()
  const told = loops.filter(
    ({ status, raises }) => status === 'open' && raises.some((raise) => raise.at >= at),
  )
  if (told.length > 0) await ombrel.answerLoopChip('loop_done', told.map(({ id }) => id).join('.'))
}

/** What the user's clock has shown, wherever they were. */
const clocks = new Map<number, string>()
const clock = (at: number) => clocks.get(at) ?? new Date(at).toString().slice(0, 21)

/** The promises whose deadline has passed without a reminder in time. */
function missed(): Promised[] {
  return promises.filter((promise) => {
    const at = remindedAt(promise)
    return promise.deadline < Date.now() && (at === undefined || at > promise.deadline)
  })
}

/** `decisions` is the log of why Ombrel has reminded the user or has not. */
function reasonFor({ at, deadline }: Promised, decisions: string): string {
  const minutes = [...free.keys()].filter(
    (minute) => minute > at + 30 * MINUTE_MS && minute < deadline,
  ).length
  if (minutes === 0) return 'the user was not there before'
  const logged = decisions
    .trim()
    .split('\n')
    .filter(Boolean)
    .map((line) => JSON.parse(line))
    .filter((line) => Date.parse(line.at) > at && Date.parse(line.at) < deadline)
  const reasons = logged.flatMap(({ kind, reason, held }) =>
    kind === 'held' ? reason : kind === 'raised' && held > 0 ? `${held} more than fit into a message` : [],
  )
  return `${[...new Set(reasons)].join(', ') || 'nothing was tried'}; the user had ${counted(minutes, 'minute')}`
}

function story({ name }: Life): string {
  const decisions = existsSync(join(homedir(), '.ombrel/eval/follow-ups.jsonl'))
    ? readData('eval/follow-ups.jsonl')
    : ''
  const lines = played.said.map(
    ({ at, sources, why, text, wrong }) =>
      `${clock(at)}  SAID (${sources.join(' + ')})${[...why, ...wrong.map((reason) => `WRONG: ${reason}`)].map((reason) => ` — ${reason}`).join('')}\n${text.replace(/^/gm, '    │ ')}`,
  )
  const lapsed = missed().map((promise) => {
    const at = remindedAt(promise)
    return `    ${promise.what}, promised ${clock(promise.at)}, due ${promise.dueDay}: ${at ? `reminded ${clock(at)}` : 'never mentioned'} (${reasonFor(promise, decisions)})`
  })
  return [
    `=== ${name}`,
    ...lines,
    '',
    `${counted(promises.length, 'promise')}, ${lapsed.length} missed, ${counted(played.said.length, 'message')}`,
    ...lapsed,
    '',
  ].join('\n')
}

/** Whether the user could have been told on the day itself, and was not even told that more is waiting than was said. */
function isForgotten({ at: promisedAt, dueDay, deadline }: Promised): boolean {
  const isInTime = ([moment, day]: [number, string]) =>
    day === dueDay && moment > promisedAt + 30 * MINUTE_MS && moment < deadline
  const isToldOfMore = played.said.some(
    ({ at, day, text }) => isInTime([at, day]) && /more (?:is|are) waiting/.test(text),
  )
  return [...free].filter(isInTime).length >= FEWEST_MINUTES && !isToldOfMore
}

test.each(LIVES)('$name: what is due is told in time', { timeout: WEEKS * 5 * 60_000 }, async (life) => {
  await live(life)
  const folder = process.env.PLAYED_WEEKS_STORIES
  if (folder) writeFileSync(join(folder, `${life.name}.txt`), story(life))
  expect(played.said.filter(({ wrong }) => wrong.length > 0)).toEqual([])
  expect(promises.filter(remindedAt).length).toBeGreaterThan(1)
  expect(missed().filter(isForgotten)).toEqual([])
})

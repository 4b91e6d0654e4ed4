// Plays weeks of a working life, minute by minute. The computer is shut at night, the user is away at the weekend, has meetings,
// keeps some promises and forgets others, and is without network for days. The clocks change, and Ombrel crashes now and then
// while it writes a file. `npm run play-weeks` plays six weeks instead of the usual two, and tells what was said.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { counted } from '../../shared/counts.ts'
import { atLocal, dayOf, shiftDay } from '../../shared/dates/days.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { watchDisk } from '../../testing/kill-at.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { talk } from '../../testing/models.ts'
import {
  beginLife,
  endLife,
  type PlayedEvent,
  type PlayedOmbrel,
  played,
  playMinute,
  type Said,
  startOmbrel,
  world,
} from '../../testing/played-ombrel.ts'
import { random } from '../../testing/random.ts'
import { readData, storeMeeting } from '../../testing/stored-meeting.ts'
import type { FollowUpLoop } from '../followups/loop.ts'

const WEEKS = Number(process.env.PLAYED_WEEKS ?? 2)
const MINUTE_MS = 60_000
/** A Thursday. Morocco sets its clocks back on the next Sunday, for Ramadan, and forward again five weeks later. */
const FIRST_DAY = '2027-02-04'
/** One change to the disk in so many is the last one before a crash, on average. */
const CRASH_EVERY = 100
const THINGS =
  'offer contract invoice slides report budget photos agenda draft keys logo menu map tickets prices survey video forecast roadmap poster recipe estimate manual brochure catalogue translation sample address password questionnaire newsletter guidelines'.split(
    ' ',
  )

useFreshHome()
useLocalPrograms()

/** How many messages were lost in each crash. */
let crashes: { at: number; lost: number }[]
let meetings: { id: string; start: number; promise: string; due: string }[]
let changesToCrash: number
let ombrel: PlayedOmbrel

const below = random(Number(process.env.PLAYED_SEED ?? WEEKS))
const isWeekend = (day: string) => [0, 6].includes(new Date(atLocal(day)).getDay())
/** A weekend with the days around it, and later a whole week. */
const offline = [1, 2, 3, 4, 21, 22, 23, 24, 25, 26, 27].map((at) => shiftDay(FIRST_DAY, at))
const days = Array.from({ length: WEEKS * 7 }, (_, at) => shiftDay(FIRST_DAY, at))
const isGoodDay = (day: string) => !isWeekend(day) && !offline.includes(day)
const nextGoodDay = (day: string): string => (isGoodDay(day) ? day : nextGoodDay(shiftDay(day, 1)))

/** Each working day has a daily meeting that is not recorded, and two at once, of which one is. */
function eventsOn(day: string): PlayedEvent[] {
  if (isWeekend(day)) return []
  const start = meetingOn(day)
  return [
    { title: 'Daily', start: atLocal(day, 8 * 60 + 30), minutes: 15 },
    { title: 'Sync', start, minutes: 60 },
    { title: 'Sales', start, minutes: 60 },
  ]
}

/** Between nine and three, at a full hour. */
const meetingOn = (day: string) => atLocal(day, (9 + (Number(day.slice(-2)) % 6)) * 60)

beforeEach(async () => {
  vi.stubEnv('TZ', 'Africa/Casablanca')
  crashes = []
  meetings = []
  changesToCrash = 1 + below(2 * CRASH_EVERY)
  // Each check-in finds something, which is more than Ombrel may say.
  const finds = () => `Thing of ${new Date().toString().slice(0, 21)} needs you.`
  ombrel = await beginLife(atLocal(FIRST_DAY), { eventsOn, finds })
})
afterEach(endLife)

/** Plays a minute in which Ombrel may crash at any change to the disk. It is then started again. */
async function playDangerousMinute(): Promise<void> {
  const before = played.said.length
  const disk = watchDisk(changesToCrash)
  try {
    await playMinute()
  } finally {
    disk.release()
  }
  changesToCrash -= disk.changes()
  if (changesToCrash > 0) return
  changesToCrash = 1 + below(2 * CRASH_EVERY)
  ombrel = await startOmbrel()
  const { rows } = await ombrel.conversation()
  // After an earlier crash, a message may already have been in the chat. At the end of a brief, it has other words.
  const isShown = ({ at, text }: Said) =>
    rows.some(({ role, ts, content }) => role === 'assistant' && (ts >= at || text.startsWith(content)))
  const shown = played.said.slice(before).filter(isShown)
  crashes.push({ at: Date.now(), lost: played.said.length - before - shown.length })
  played.said = [...played.said.slice(0, before), ...shown]
}

test('nothing is said twice or at a bad moment, and no promise is forgotten', {
  timeout: WEEKS * 5 * 60_000,
}, async () => {
  const kept: string[] = []
  await ombrel.saveMemory({ name: 'tea', description: 'Drinks green tea', body: 'Never coffee.', by: 'user' })
  for (const [at, day] of days.entries()) {
    const isFree = isWeekend(day)
    world.isOnline = !offline.includes(day)
    vi.setSystemTime(atLocal(day, 7 * 60))
    if (below(2)) ombrel.addTodo(`Thing ${at}`, 'manual')
    if (!isFree) await ask(`What is the plan for ${day}?`)
    while (Date.now() < atLocal(day, 22 * 60)) {
      const isAtLunch = Date.now() >= atLocal(day, 12 * 60 + 15) && Date.now() < atLocal(day, 12 * 60 + 45)
      world.isAway = isFree || isAtLunch || Date.now() >= atLocal(day, 20 * 60)
      const minute = (Date.now() - meetingOn(day)) / MINUTE_MS
      world.isInMeeting = !isFree && minute >= 0 && minute < 60
      if (!isFree && minute === 60) {
        endMeeting(day, at)
        const early = ombrel
          .readLedger()
          .loops.find(({ status, raises }) => status === 'open' && !raises.length)
        if (early && below(4) === 0) {
          kept.push(early.id)
          await ombrel.answerLoopChip('loop_done', early.id)
        }
      }
      const before = played.said.length
      await playDangerousMinute()
      if (played.said.length > before && below(2)) await answerSome()
    }
  }
  const folder = process.env.PLAYED_WEEKS_STORIES
  if (folder) writeFileSync(join(folder, 'a life at the office.txt'), `=== a life at the office\n${story()}`)

  expect(played.said.filter(({ wrong }) => wrong.length > 0)).toEqual([])
  expect(played.said.length).toBeGreaterThan(WEEKS)
  expect(crashes.length).toBeGreaterThan(WEEKS)
  expect(crashes.filter(({ lost }) => lost > 0)).toEqual([])
  expect(ombrel.readMemory('tea')).toMatchObject({ description: 'Drinks green tea', body: 'Never coffee.' })
  // Every night the computer is shut, so the memories are tidied when nobody uses it in the daytime.
  const { lastRunAt } = JSON.parse(readData('bot/gardener.json'))
  const lastOnline = days.findLast((day) => !offline.includes(day))!
  expect(atLocal(lastOnline, 24 * 60) - lastRunAt).toBeLessThan(3 * 24 * 60 * MINUTE_MS)
  await expectTrueDigests()
  expectEachOffer()
  // Each paragraph and each reminder is said once a day, also when another message carries it.
  const told = played.said.flatMap(({ day, text }) =>
    text.match(/^(?:- \*\*|Thing of|\*\*).*/gm)!.map((line) => `${day} ${line}`),
  )
  expect(told.filter((line, at) => told.indexOf(line) < at)).toEqual([])
  const reviewed = played.said.flatMap(({ day, text }) =>
    [...text.matchAll(/What is the plan for ([\d-]+)\?\*\*/g)].map(([, about]) => ({ day, about: about! })),
  )
  expect(reviewed.length).toBeGreaterThan(WEEKS)
  expect(new Set(reviewed.map(({ about }) => about)).size).toBe(reviewed.length)
  for (const { day, about } of reviewed) expect(about < day).toBe(true)
  expectKeptPromises(kept)
})

async function expectTrueDigests(): Promise<void> {
  const { rows } = await ombrel.conversation()
  const digests = rows.filter(({ content }) => content.startsWith('📬 **Weekly digest**'))
  expect(digests.length).toBeGreaterThanOrEqual(WEEKS)
  expect(digests.length).toBeLessThanOrEqual(WEEKS + 1)
  for (const { ts, content } of digests) {
    const since = ts - 7 * 24 * 60 * MINUTE_MS
    const count = meetings.filter(({ start }) => start < ts && start >= since).length
    expect(content.includes(`**Your week:** ${count} meeting`)).toBe(count > 0)
  }
}

function expectEachOffer(): void {
  const named = played.offers.map(({ at, title }) => `${dayOf(at)} ${title}`)
  expect(new Set(named).size).toBe(named.length)
  expect(played.offers.filter(({ isInMeeting }) => isInMeeting)).toEqual([])
  const workingDays = new Set(meetings.map(({ id }) => id.slice(0, 10)))
  const daily = new Set(played.offers.filter(({ title }) => title === 'Daily').map(({ at }) => dayOf(at)))
  expect(daily).toEqual(workingDays)
}

/** The first day on which the user was reminded of a promise. Until then, a recap of the week may have mentioned it. */
const raisedOn = ({ raises }: FollowUpLoop) => raises.find(({ slot }) => slot !== 'mention')?.day

function expectKeptPromises(kept: string[]): void {
  const end = shiftDay(FIRST_DAY, WEEKS * 7)
  const { loops } = ombrel.readLedger()
  for (const { id, promise, due } of meetings) {
    // Without a network until the end, nobody has read what was said.
    if (nextGoodDay(id.slice(0, 10)) >= end) continue
    const loop = loops.find(({ links }) => links?.meetingId === id)
    expect(loop, promise).toMatchObject({ what: promise, due })
    if (kept.includes(loop!.id)) {
      expect([promise, raisedOn(loop!)]).toEqual([promise, undefined])
      continue
    }
    const day = nextGoodDay(due)
    // After days away, there can be more than fits into one message. What a crash has lost comes on the next day.
    const isLost = crashes.some(({ at, lost }) => lost > 0 && dayOf(at) === day)
    const latest = day === due && !isLost ? day : nextGoodDay(shiftDay(day, 1))
    // What is due at the weekend comes up on the Friday before.
    const friday = isWeekend(due) && [1, 2].map((days) => shiftDay(due, -days)).find((one) => !isWeekend(one))
    if (latest < end) expect([friday, day, latest], promise).toContain(raisedOn(loop!))
  }
}

async function ask(question: string): Promise<void> {
  const chat = await ombrel.conversation()
  await chat.add({ role: 'user', content: question })
}

/** The user has promised something in the meeting, which only the transcript says. */
function endMeeting(day: string, at: number): void {
  const start = meetingOn(day)
  const id = `${day}/10-00-00_sync`
  const due = shiftDay(day, 1 + below(5))
  const weekday = new Date(atLocal(due)).toLocaleDateString('en', { weekday: 'long' })
  const promise = `end Lena the ${THINGS[at % THINGS.length]} by ${weekday}`
  const times = { started_at: new Date(start), ended_at: new Date(start + 59 * MINUTE_MS) }
  const transcript = `${talk(8)}\n## mic  _(58:00 – 58:09)_\n\nI'll s${promise}.\n`
  storeMeeting(id, { title: `Sync ${day}`, ...times }, { 'transcript.md': transcript })
  meetings.push({ id, start, promise: `S${promise}`, due })
  played.unsearched.add(id)
  ombrel.queueSummary(id)
}

/** The user says of the first matter that it is done. */
async function answerSome(): Promise<void> {
  const raised = ombrel.readLedger().loops.find((loop) => loop.status === 'open' && raisedOn(loop))
  if (raised) await ombrel.answerLoopChip('loop_done', raised.id)
}

/** Tells what was said when and why, for a person to judge. */
function story(): string {
  const clock = (at: number) => new Date(at).toString().slice(0, 21)
  const lines = [
    ...played.said.map(({ at, sources, why, text, wrong }) => {
      const reasons = [...why, ...wrong.map((reason) => `WRONG: ${reason}`)].map((reason) => ` — ${reason}`)
      return {
        at,
        line: `SAID (${sources.join(' + ')})${reasons.join('')}\n${text.replace(/^/gm, '    │ ')}`,
      }
    }),
    ...played.offers.map(({ at, title }) => ({ at, line: `offered to record "${title}"` })),
    ...crashes.map(({ at, lost }) => ({ at, line: `crashed${lost ? ', which lost a message' : ''}` })),
    ...offline.map((day) => ({ at: atLocal(day), line: 'no network on this day' })),
  ]
  const end = atLocal(shiftDay(FIRST_DAY, WEEKS * 7))
  const inOrder = lines.filter(({ at }) => at < end).sort((one, other) => one.at - other.at)
  return `${inOrder.map(({ at, line }) => `${clock(at)}  ${line}`).join('\n')}\n\n${figures()}\n`
}

function figures(): string {
  const { loops } = ombrel.readLedger()
  const found = meetings.flatMap(({ id }) => loops.find(({ links }) => links?.meetingId === id) ?? [])
  const [reminded, others] = [found.filter(raisedOn), found.filter((loop) => !raisedOn(loop))]
  const kept = others.filter(({ status }) => status === 'done')
  const days = [...Map.groupBy(played.said, ({ day }) => day).values()]
  const bySource = [...Map.groupBy(played.said, ({ sources }) => sources.join(' + '))]
  const lost = crashes.reduce((total, crash) => total + crash.lost, 0)
  return [
    `${counted(WEEKS, 'week')}, ${counted(meetings.length, 'meeting')} with a promise in each`,
    `${found.length} promises found: ${reminded.length} brought up, ${kept.length} kept before, ${others.length - kept.length} not due yet`,
    `${counted(played.said.length, 'unasked message')}, at most ${Math.max(...days.map(({ length }) => length))} on a day, ${played.said.filter(({ wrong }) => wrong.length > 0).length} at a wrong moment`,
    ...bySource.map(([source, { length }]) => `    ${length} × ${source}`),
    `${counted(played.offers.length, 'offer')} to record`,
    `${counted(crashes.length, 'crash', 'crashes')}, which lost ${counted(lost, 'message')}`,
  ].join('\n')
}

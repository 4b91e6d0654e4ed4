// Plays weeks of a working life, minute by minute. The computer is shut at night, the user is away at the weekend, has meetings,
// keeps some promises and forgets others, and is without network for days. Summer time ends, and Ombrel is restarted now and
// then. `PLAYED_WEEKS=6 vitest run --project unit src/main/heartbeat/weeks.test.ts` plays more than the usual two weeks.

import { setImmediate as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerOf } from '../../../stand-ins/gateway/answers/choose.ts'
import { converse } from '../../../stand-ins/gateway/assistant/converse.ts'
import type { Desktop } from '../../platform/desktop.ts'
import { atLocal, dayOf, shiftDay } from '../../shared/dates/days.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../testing/models.ts'
import { openLoop } from '../../testing/open-loop.ts'
import { random } from '../../testing/random.ts'
import { readData, storeMeeting } from '../../testing/stored-meeting.ts'

const WEEKS = Number(process.env.PLAYED_WEEKS ?? 2)
const MINUTE_MS = 60_000
const FIRST_DAY = '2026-10-19'
const THINGS =
  'offer contract invoice slides report budget photos agenda draft keys logo menu map tickets prices survey video forecast roadmap poster recipe estimate manual brochure catalogue translation sample address password questionnaire newsletter guidelines'.split(
    ' ',
  )

vi.mock('../windows/banner-window.ts', () => ({ showBanner: () => {}, isBannerVisible: () => false }))
useFreshHome()
useLocalPrograms()

const world = { isAway: false, isOnline: true, isInMeeting: false }
const desktop = {
  application: { version: '1.2.3', locale: () => 'en' },
  on: () => {},
  power: { isOnline: () => world.isOnline, idleSeconds: () => (world.isAway ? 3600 : 0) },
  windows: { all: () => [] },
} as unknown as Desktop

/** What Ombrel has said unasked, with what was wrong about the moment. */
let said: { day: string; text: string; isSolo: boolean; wrong: string[] }[]
let ombrel: Awaited<ReturnType<typeof start>>

/** A brief comes at its time. It stays on the banner until the user is back. */
function hasRiddenBrief(): boolean {
  return JSON.parse(readData('bot/outbox.json')).sent.at(-1).counted === false
}

/** Loads all modules again, as a restart does. */
async function start() {
  const now = Date.now()
  vi.clearAllTimers()
  // Clearing the timers has reset the fake clock.
  vi.setSystemTime(now)
  vi.resetModules()
  const { useDesktop } = await import('../../platform/desktop.ts')
  useDesktop(desktop)
  const { outboxSent } = await import('../chat/outbox.ts')
  const { recordSentFollowUps } = await import('./raise-follow-ups.ts')
  outboxSent.on(recordSentFollowUps)
  const { recordSentReview } = await import('./review/pending-review.ts')
  outboxSent.on(recordSentReview)
  outboxSent.on((items) => {
    const hour = new Date().getHours()
    const wrong = [
      (hour < 8 || hour >= 23) && 'at night',
      world.isAway && !hasRiddenBrief() && 'to nobody',
      world.isInMeeting && 'into a meeting',
    ]
    said.push({
      day: dayOf(Date.now()),
      text: items.map(({ text }) => text).join('\n'),
      isSolo: items[0]!.solo === true,
      wrong: wrong.filter((reason) => reason !== false),
    })
  })
  const { startScheduleRunner } = await import('./schedule-runner.ts')
  startScheduleRunner()
  return {
    ...(await import('./heartbeat.ts')),
    ...(await import('../chat/conversation.ts')),
    ...(await import('../followups/ledger.ts')),
    ...(await import('../foundation/running-work.ts')),
    ...(await import('../foundation/settings.ts')),
    ...(await import('../tasks/schedules/starter-routines.ts')),
    ...(await import('../tasks/todos.ts')),
    ...(await import('../turns/background/follow-up-chips.ts')),
    ...(await import('../turns/turn-slot.ts')),
  }
}

beforeEach(async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({
    now: atLocal(FIRST_DAY),
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  answer(IN_HOUSE, ({ body }) => {
    const fields = JSON.parse(body)
    const [first, last] = [fields.messages[0].content, fields.messages.at(-1).content]
    if (first.startsWith("You are Ombrel, the user's personal assistant"))
      return { body: { choices: [{ message: converse(fields) }] } }
    return saying(answerOf({ instructions: first, given: last, opening: last, wantsJson: true }))
  })
  said = []
  ombrel = await start()
  ombrel.setOnboarded()
  ombrel.setHeartbeatSettings({ followUps: 'live' })
  ombrel.seedStarterRoutines()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

async function playMinute(): Promise<void> {
  ombrel.setRunningWork({ isRecording: world.isInMeeting })
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  // The model answers in real time, while the clock stands still.
  while (ombrel.isTurnTaken()) await wait()
  await ombrel.beat()
}

/** Friday to Monday of every second week. */
const offline = Array.from({ length: WEEKS * 7 }, (_, at) => at)
  .filter((at) => at % 14 > 3 && at % 14 < 8)
  .map((at) => shiftDay(FIRST_DAY, at))
const isWeekend = (day: string) => [0, 6].includes(new Date(atLocal(day)).getDay())

test('nothing is said twice or at a bad moment, and no promise is forgotten', {
  timeout: WEEKS * 60_000,
}, async () => {
  const below = random(WEEKS)
  for (let at = 0; at < WEEKS * 7; at++) {
    const day = shiftDay(FIRST_DAY, at)
    const isFree = isWeekend(day)
    world.isAway = isFree
    world.isOnline = !offline.includes(day)
    vi.setSystemTime(atLocal(day, 7 * 60))
    if (below(2)) ombrel.addTodo(`Thing ${at}`, 'manual')
    const promise = openLoop(new Date().toISOString(), {
      id: String(at)
        .padStart(8, '0')
        .replace(/\d/g, (digit) => 'abcdefghij'[Number(digit)]!),
      what: `Send Lena the ${THINGS[at % THINGS.length]}`,
      due: shiftDay(day, 1 + below(5)),
      dueSource: 'stated',
    })
    if (!isFree) ombrel.changeLedger(({ loops }) => void loops.push(promise))
    const meeting = atLocal(day, 9 * 60 + below(6 * 60))
    if (!isFree) await spendDay(day, meeting)
    while (Date.now() < atLocal(day, 22 * 60)) {
      world.isAway = isFree || Date.now() >= atLocal(day, 20 * 60)
      world.isInMeeting = !isFree && Date.now() >= meeting && Date.now() < meeting + 60 * MINUTE_MS
      const before = said.length
      await playMinute()
      if (said.length > before && below(2)) await answerSome()
      if (below(2000) === 0) ombrel = await start()
    }
  }
  if (process.env.PLAYED_WEEKS) console.info(said.map(({ day, text }) => `${day} ${text}`).join('\n'))

  expect(said.filter(({ wrong }) => wrong.length > 0)).toEqual([])
  expect(said.length).toBeGreaterThan(WEEKS)
  // Two weeks can have the same numbers, but each has only one digest.
  const isDigest = ({ text }: { text: string }) => text.startsWith('**Your week:**')
  expect(said.filter(isDigest).length).toBeLessThanOrEqual(WEEKS)
  const others = said.filter((message) => !isDigest(message)).map(({ text }) => text)
  expect(new Set(others).size).toBe(others.length)
  for (const { day } of said) {
    const ofDay = said.filter((other) => other.day === day && !other.isSolo)
    expect(ofDay.length).toBeLessThanOrEqual(4)
  }
  const reviewed = said.flatMap(({ day, text }) =>
    [...text.matchAll(/What is the plan for ([\d-]+)\?\*\*/g)].map(([, about]) => ({ day, about: about! })),
  )
  expect(reviewed.length).toBeGreaterThan(WEEKS * 2)
  expect(new Set(reviewed.map(({ about }) => about)).size).toBe(reviewed.length)
  for (const { day, about } of reviewed) expect(about < day).toBe(true)
  const promises = ombrel.readLedger().loops.map(({ due = '', raises }) => ({ due, raised: raises[0]?.day }))
  const end = shiftDay(FIRST_DAY, WEEKS * 7)
  const isGoodDay = (day: string) => !isWeekend(day) && !offline.includes(day)
  const nextGoodDay = (day: string): string => (isGoodDay(day) ? day : nextGoodDay(shiftDay(day, 1)))
  for (const { due, raised } of promises.filter((promise) => promise.due < end)) {
    const day = nextGoodDay(due)
    // After days away, there can be more than fits into one message.
    const latest = day === due ? day : nextGoodDay(shiftDay(day, 1))
    if (latest < end) expect([day, latest]).toContain(raised)
  }
})

/** The user asks something in the morning, and a meeting gets a summary. */
async function spendDay(day: string, meeting: number): Promise<void> {
  const chat = await ombrel.conversation()
  await chat.add({ role: 'user', content: `What is the plan for ${day}?` })
  const times = { started_at: new Date(meeting), ended_at: new Date(meeting + 60 * MINUTE_MS) }
  const summary = `The team spoke about the work of ${day}. `.repeat(4)
  storeMeeting(`${day}/10-00-00_sync`, { title: `Sync ${day}`, ...times }, { 'finalize.json': { summary } })
}

/** The user says of the first matter that it is done. */
async function answerSome(): Promise<void> {
  const raised = ombrel
    .readLedger()
    .loops.find(({ status, raises }) => status === 'open' && raises.length > 0)
  if (raised) await ombrel.answerLoopChip('loop_done', raised.id)
}

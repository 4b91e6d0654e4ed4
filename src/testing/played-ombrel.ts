// Plays Ombrel through a life, minute by minute, with a clock that runs fast: all that it does and says by itself, with the
// calendar and the models of this life. Tests use it for whole weeks.

import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as wait } from 'node:timers/promises'
import { vi } from 'vitest'
import { answerOf } from '../../stand-ins/gateway/answers/choose.ts'
import { converse } from '../../stand-ins/gateway/assistant/converse.ts'
import { dailyBudget, type OutboxSent } from '../main/chat/outbox-budget.ts'
import type { OutboxItem } from '../main/chat/outbox-plan.ts'
import type { Desktop } from '../platform/desktop.ts'
import { dayOf, shiftDay } from '../shared/dates/days.ts'
import { list, record } from '../shared/untrusted.ts'
import { answer } from './local-programs.ts'
import { IN_HOUSE, PREMIUM, saying } from './models.ts'
import { processorTime } from './processor-time.ts'
import { readData } from './stored-meeting.ts'

const MINUTE_MS = 60_000
/** How long a minute waits for work in the background, and for a turn of the assistant, in time on the processor. */
const PATIENCE_MS = 300
const MOST_PATIENCE_MS = 5000

export interface PlayedEvent {
  title: string
  start: number
  minutes: number
}

/** What the life is like at this moment. */
export const world = {
  isAway: false,
  isOnline: true,
  isInMeeting: false,
  eventsOn: (_day: string): PlayedEvent[] => [],
  /** What a check-in finds. Without it, the assistant looks at the to-dos. */
  finds: undefined as (() => string) | undefined,
}

export interface Said {
  at: number
  /** A message can wait for a good moment until the next day, and then tells what was true before. */
  writtenAt: number
  day: string
  text: string
  sources: string[]
  /** Why Ombrel brought this up, as far as it is recorded. */
  why: string[]
  isSolo: boolean
  /** What was wrong about the moment. */
  wrong: string[]
}

interface Played {
  /** What Ombrel has said unasked. */
  said: Said[]
  /** When it has offered to record a meeting of the calendar. */
  offers: { at: number; title: string; isInMeeting: boolean }[]
  /** The meetings that were not searched for promises yet. */
  unsearched: Set<string>
}

export const played: Played = { said: [], offers: [], unsearched: new Set() }

export type PlayedOmbrel = Awaited<ReturnType<typeof load>>
let ombrel: PlayedOmbrel

const listeners: { event: string; listener: () => void }[] = []
const desktop = {
  application: { version: '1.2.3', locale: () => 'en' },
  on: (event: string, listener: () => void) => void listeners.push({ event, listener }),
  power: { isOnline: () => world.isOnline, idleSeconds: () => (world.isAway ? 3600 : 0) },
  windows: { all: () => [] },
  notifications: { isSupported: () => true, show: () => {} },
} as unknown as Desktop

/** Begins a new life at this moment, with follow-ups. The test then gives the computer a time zone of its own. */
export async function beginLife(
  now: number,
  life: Pick<typeof world, 'eventsOn'> & Partial<Pick<typeof world, 'finds'>>,
): Promise<PlayedOmbrel> {
  vi.stubEnv('OMBREL_FINALIZE_NO_CLI', '1')
  vi.useFakeTimers({
    now,
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  Object.assign(world, { isAway: false, isOnline: true, isInMeeting: false, finds: undefined, ...life })
  Object.assign(played, { said: [], offers: [], unsearched: new Set() })
  answerAsModels()
  answerAsCalendar()
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u1' } })
  await startOmbrel()
  ombrel.changeSettings({ onboarded: true, heartbeat: { followUps: 'live' } })
  ombrel.setSource('apple')
  ombrel.seedStarterRoutines()
  return ombrel
}

export function endLife(): void {
  vi.useRealTimers()
  vi.unstubAllEnvs()
}

function answerAsModels(): void {
  const model = ({ body }: { body: string }) => {
    if (!world.isOnline) return { cuts: true }
    const fields = JSON.parse(body)
    const { messages } = fields as { messages: { role: string; content: string }[] }
    const [first, last] = [messages[0]!.content, messages.at(-1)!.content]
    const instructions = messages
      .flatMap(({ role, content }) => (role === 'system' ? content : []))
      .join('\n')
    if (world.finds && body.includes('[Heartbeat — ')) return saying(world.finds())
    if (first.startsWith("You are Ombrel, the user's personal assistant"))
      return { body: { choices: [{ message: converse(fields) }] } }
    return saying(answerOf({ instructions, given: last, opening: last, wantsJson: true }))
  }
  answer(IN_HOUSE, model)
  answer(PREMIUM, model)
}

function answerAsCalendar(): void {
  answer('POST /mcp', ({ body }) => {
    const isForEvents = JSON.parse(body).params?.arguments?.tool_name !== 'list_attendees'
    const days = Array.from({ length: 7 }, (_, at) => shiftDay(dayOf(Date.now()), at))
    const events = days.flatMap(world.eventsOn).map(({ title, start, minutes }) => ({
      ...{ uid: title, title, start_date: new Date(start).toISOString() },
      end_date: new Date(start + minutes * MINUTE_MS).toISOString(),
    }))
    const found = isForEvents ? events : { attendees: [] }
    return { body: { result: { content: [{ type: 'text', text: JSON.stringify(found) }] } } }
  })
}

/** Loads all modules again, as a restart does. */
export async function startOmbrel(): Promise<PlayedOmbrel> {
  ombrel = await load()
  return ombrel
}

const sentMessages = (): OutboxSent[] => JSON.parse(readData('bot/outbox.json')).sent

const isAnythingOpen = (at: number) =>
  ombrel.listOpenTodos().some(({ createdAt }) => createdAt < at) ||
  ombrel.readLedger().loops.some(({ status, createdAt }) => status === 'open' && createdAt < at)

function isAtNight(): boolean {
  const { quietStart, quietEnd } = ombrel.readSetting('heartbeat')
  const hoursSince = (hour: number) => (new Date().getHours() - hour + 24) % 24
  return hoursSince(quietStart) < (quietEnd - quietStart + 24) % 24
}

function recordSaid(items: OutboxItem[]): void {
  const [now, sent] = [Date.now(), sentMessages()]
  const ofToday = sent.filter(({ at, counted }) => counted && dayOf(at) === dayOf(now))
  const ordinary = ofToday.filter(({ solo }) => !solo).length
  // A brief comes at its time. It stays on the banner until the user is back.
  const hasRiddenBrief = sent.at(-1)!.counted === false
  const wrong = [
    isAtNight() && 'at night',
    world.isAway && !hasRiddenBrief && 'to nobody',
    world.isInMeeting && 'into a meeting',
    items.some(({ text, createdAt }) => text.includes('Nothing is open') && isAnythingOpen(createdAt)) &&
      'untrue',
    // One message that is tied to the clock may come on top.
    !hasRiddenBrief &&
      (ordinary > dailyBudget(sent) || ofToday.length > dailyBudget(sent) + 1) &&
      'too much for a day',
  ]
  const facts = items.flatMap(({ effects = [] }) => effects).map(({ data }) => record(data))
  played.said.push({
    at: now,
    writtenAt: items[0]!.createdAt,
    day: dayOf(now),
    text: items.map(({ text }) => text).join('\n'),
    sources: items.map(({ source }) => source),
    why: facts.flatMap((fact) => list(fact.items).map((item) => String(record(item).why))),
    isSolo: items[0]!.solo === true,
    wrong: wrong.filter((reason) => reason !== false),
  })
}

async function load() {
  const now = Date.now()
  vi.clearAllTimers()
  // Clearing the timers has reset the fake clock.
  vi.setSystemTime(now)
  vi.resetModules()
  listeners.length = 0
  vi.doMock('../main/windows/banner-window.ts', () => ({
    showBanner: ({ kind, title }: { kind: string; title: string }) => {
      if (kind === 'calendar') played.offers.push({ at: Date.now(), title, isInMeeting: world.isInMeeting })
    },
    isOfferOpen: () => false,
    // The user deals with each card at once.
    closeBanner: () => {},
  }))
  const { useDesktop } = await import('../platform/desktop.ts')
  useDesktop(desktop)
  const { outboxSent } = await import('../main/chat/outbox.ts')
  const { recordSentCheckIn } = await import('../main/heartbeat/check-in/check-in.ts')
  outboxSent.on(recordSentCheckIn)
  const { recordSentFollowUps } = await import('../main/heartbeat/follow-ups/raise-follow-ups.ts')
  outboxSent.on(recordSentFollowUps)
  const { recordSentReview } = await import('../main/heartbeat/review/pending-review.ts')
  outboxSent.on(recordSentReview)
  outboxSent.on(recordSaid)
  const { startScheduleRunner } = await import('../main/heartbeat/schedule-runner.ts')
  startScheduleRunner()
  const { startQueueRunner } = await import('../main/heartbeat/queue-runner.ts')
  startQueueRunner()
  const { resumePendingSummaries } = await import('../main/summaries/catch-up.ts')
  setTimeout(resumePendingSummaries, 15_000)
  const heartbeat = await import('../main/heartbeat/heartbeat.ts')
  // Each minute that is played calls `beat` itself, to wait for it.
  const timers = vi.spyOn(globalThis, 'setInterval').mockReturnValue({ unref() {} } as never)
  heartbeat.startHeartbeat()
  timers.mockRestore()
  return {
    ...heartbeat,
    ...(await import('../main/heartbeat/calendar-nudge.ts')),
    ...(await import('../main/heartbeat/night/night.ts')),
    ...(await import('../main/heartbeat/weekly-digest.ts')),
    ...(await import('../main/calendar/upcoming.ts')),
    ...(await import('../main/chat/conversation.ts')),
    ...(await import('../main/followups/finding/search-text.ts')),
    ...(await import('../main/followups/ledger.ts')),
    ...(await import('../main/foundation/running-work.ts')),
    ...(await import('../main/foundation/settings.ts')),
    ...(await import('../main/memory/change-memories.ts')),
    ...(await import('../main/memory/memories.ts')),
    ...(await import('../main/recording/summary-queue.ts')),
    ...(await import('../main/tasks/schedules/starter-routines.ts')),
    ...(await import('../main/tasks/todos.ts')),
    ...(await import('../main/heartbeat/follow-ups/follow-up-chips.ts')),
    ...(await import('../main/turns/turn-slot.ts')),
  }
}

/** The models answer in real time, while the clock stands still. Work that waits for a later minute isn't waited for. */
async function letModelsAnswer(): Promise<void> {
  const { isUnderWay, isTurnTaken, wasSearched } = ombrel
  const workedMs = processorTime()
  const isSearching = () => {
    for (const id of played.unsearched) if (wasSearched(id)) played.unsearched.delete(id)
    return [...played.unsearched].some(hasSummary)
  }
  const isAtWork = () => isUnderWay('summary') || isSearching()
  const patience = () => (isTurnTaken() ? MOST_PATIENCE_MS : isAtWork() ? PATIENCE_MS : 0)
  while (workedMs() < patience()) await wait()
}

const hasSummary = (id: string) =>
  existsSync(join(homedir(), '.ombrel/data/note-taking', id, 'finalize.json'))

export async function playMinute(): Promise<void> {
  ombrel.setRunningWork({ isRecording: world.isInMeeting })
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  await letModelsAnswer()
  await ombrel.offerToRecord()
  await ombrel.beat()
  if (new Date().getMinutes() % 10 === 0) await ombrel.tidyAtNight()
  // Without a network, it can't be written.
  if (new Date().getMinutes() % 30 === 0) await ombrel.postDigestIfDue().catch(() => {})
}

/** Shuts the computer until a moment. No timer runs meanwhile. */
export function sleepUntil(moment: number): void {
  const tell = (wanted: string) => {
    for (const { event, listener } of listeners) if (event === wanted) listener()
  }
  tell('suspend')
  vi.setSystemTime(moment)
  tell('resume')
}

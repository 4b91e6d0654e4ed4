import { setImmediate as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerOf } from '../../../stand-ins/gateway/answers/choose.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../testing/models.ts'
import { openLoop } from '../../testing/open-loop.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { dailyMood } from '../assistant/persona/daily-mood.ts'
import { setSource } from '../calendar/upcoming.ts'
import { conversation } from '../chat/conversation.ts'
import { changeSettings } from '../foundation/settings.ts'
import { saveMemory } from '../memory/change-memories.ts'
import { addTodo } from '../tasks/todos.ts'
import { queueWork } from '../tasks/work-queue.ts'
import { startCalendarNudge } from './calendar-nudge.ts'
import { startHeartbeat } from './heartbeat.ts'
import { startNight } from './night/night.ts'
import { startQueueRunner } from './queue-runner.ts'
import { startWeeklyDigest } from './weekly-digest.ts'

vi.mock('../windows/banner-window.ts', () => ({
  showBanner: () => {},
  closeBanner: () => {},
  isOfferOpen: () => false,
}))

const MINUTE_MS = 60_000
useFreshHome()
useLocalPrograms()
useBareDesktop({
  on: () => {},
  windows: { all: () => [] },
  // The user leaves at eight in the evening.
  power: { isOnline: () => true, idleSeconds: () => (new Date().getHours() >= 20 ? 3600 : 0) },
})
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({
    now: new Date('2026-11-29T20:00'),
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/** A part of the request for each thing that the switch ends. */
const SWITCHED = {
  'a check-in': '[Heartbeat — ',
  'open loops of meetings': 'You keep the list of OPEN LOOPS',
  'a reminder of them': '[Follow-ups — ',
  'the evening review': "You are Ombrel's evening reviewer",
}
/** The same for the rest that comes by itself. */
const OTHERS = {
  'the weekly digest': 'You write the weekly message',
  'the mood': "You choose today's mood",
  'the night': 'You are a memory curator',
  'an offer to record': 'apple-calendar',
}
const asked = () =>
  Object.entries({ ...SWITCHED, ...OTHERS })
    .filter(([, sign]) => requests.some(({ body }) => body.includes(sign)))
    .map(([name]) => name)

async function playDays(days: number): Promise<void> {
  const chat = await conversation()
  const end = Date.now() + days * 24 * 60 * MINUTE_MS
  while (Date.now() < end) {
    await vi.advanceTimersByTimeAsync(MINUTE_MS)
    for (let n = 0; n < 5; n++) await wait()
    if (new Date().getMinutes() > 0) continue
    await dailyMood()
    if (new Date().getHours() === 12) await chat.add({ role: 'user', content: 'What is the plan?' })
  }
}

test('the switch ends the check-ins, the reviews and the reminders of open loops, and nothing else', async () => {
  answer(IN_HOUSE, ({ body }) => {
    const { messages } = JSON.parse(body)
    const [first, last] = [messages[0].content, messages.at(-1).content]
    return saying(answerOf({ instructions: first, given: last, opening: last, wantsJson: true }))
  })
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u1' } })
  changeSettings({ onboarded: true })
  setSource('apple')
  changeSettings({ heartbeat: { enabled: false, followUps: 'live', followUpsMail: true } })
  addTodo('Send the offer', 'manual')
  const id = '2026-11-29/10-00-00_sync'
  const times = { started_at: '2026-11-29T10:00:00.000Z', ended_at: '2026-11-29T11:00:00.000Z' }
  const summary = {
    summary: 'The team spoke about the launch. '.repeat(8),
    actionItems: ['Book the room'],
  }
  storeMeeting(id, times, { 'finalize.json': summary })
  queueWork('meeting-finalized', `meeting:${id}`, { payload: { id } })
  writeData('bot/follow-ups.json', {
    loops: [openLoop('2026-11-27T10:00', { due: '2026-12-03', dueSource: 'stated' })],
  })
  await saveMemory({ name: 'tea', description: 'Drinks green tea', body: 'Never coffee.', by: 'user' })

  startQueueRunner()
  startHeartbeat()
  startCalendarNudge()
  startNight()
  startWeeklyDigest()
  await playDays(2)
  expect(asked()).toEqual(Object.keys(OTHERS))
  changeSettings({ heartbeat: { enabled: true } })
  await playDays(3)
  expect(asked()).toEqual(Object.keys({ ...SWITCHED, ...OTHERS }))
})

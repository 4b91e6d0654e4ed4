import { setImmediate } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { IN_HOUSE, PREMIUM, saying, talk } from '../../testing/models.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { fileProposals } from '../assistant/approvals/proposals.ts'
import { conversation } from '../chat/conversation.ts'
import { readLedger } from '../followups/ledger.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { loadMemories } from '../memory/memories.ts'
import { readPending } from '../summaries/pending.ts'
import { listTodos } from '../tasks/todos.ts'
import { queueWork, takeWork, workQueued } from '../tasks/work-queue.ts'
import { answerApprovalChip } from '../turns/approvals/approval-chips.ts'
import { runQueue, startQueueRunner } from './queue-runner.ts'

const network = { isOnline: true }
useFreshHome()
useBareDesktop({
  on: () => {},
  application: { version: '1.2.3', locale: () => 'en', resourcesFolder: '/', applicationFolder: '/' },
  power: { isOnline: () => network.isOnline },
  windows: { all: () => [] },
})
useLocalPrograms()

workQueued.on(runQueue)

const ID = '2026-11-11/15-00-00_offer'
const MINUTE = 60_000
const pass = (ms: number) => vi.setSystemTime(Date.now() + ms)
const asked = () => requests.filter(({ route }) => route === IN_HOUSE).length

beforeEach(() => {
  vi.stubEnv('OMBREL_FOLLOWUPS', 'shadow')
  vi.useFakeTimers({ now: new Date('2026-11-12T09:00:00Z'), toFake: ['Date'] })
  const summary = { source: 'deepseek', summary: 'Lena wants the offer.', actionItems: ['Send the offer'] }
  storeMeeting(
    ID,
    { title: 'Offer', started_at: '2026-11-11T15:00:00Z' },
    {
      'transcript.md': '## Lena  _(00:01 – 00:09)_\n\nHello\n',
      'finalize.json': summary,
    },
  )
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

test('a finished meeting is searched for follow-ups until a model has read it', async () => {
  const stored = () => JSON.parse(readData('bot/inbox.json'))
  const inbox = (expected: object) => vi.waitFor(() => expect(stored()).toMatchObject(expected))
  // The application was closed while it worked on this event.
  queueWork('meeting-finalized', `meeting:${ID}`, { payload: { id: ID } })
  takeWork('meeting-finalized')

  network.isOnline = false
  startQueueRunner()
  await setImmediate()
  await inbox({ events: [{ status: 'pending', attempts: 1 }] })
  network.isOnline = true
  answer('GET /v1/me', { body: { signed_in: false } })
  answer('GET /v1/auth/jwt', { status: 401 })
  await runQueue()
  await inbox({ events: [{ status: 'pending', attempts: 1 }] })
  expect(asked()).toBe(0)

  answer('GET /v1/me', { body: { signed_in: true, user_id: 'u1' } })
  answer('GET /v1/auth/jwt', { body: { jwt: 'gateway-token' } })
  answer(IN_HOUSE, { status: 500 })
  await runQueue()
  await inbox({ events: [{ status: 'pending', attempts: 2, notBefore: Date.now() + 10 * MINUTE }] })

  answer(IN_HOUSE, saying({ loops: [{ what: 'Send the offer', kind: 'mine', confidence: 1 }], resolved: [] }))
  const before = asked()
  pass(10 * MINUTE)
  queueWork('meeting-finalized', 'meeting:gone', { payload: { id: 'gone' } })
  await inbox({ events: [], done: [{ key: `meeting:${ID}` }, { key: 'meeting:gone' }] })
  expect(readLedger().loops).toMatchObject([{ what: 'Send the offer' }])
  expect(asked()).toBe(before + 1)
})

test('an approved action does not wait for a search for follow-ups', async () => {
  const search = Promise.withResolvers<object>()
  answer(IN_HOUSE, () => search.promise)
  startQueueRunner()
  queueWork('meeting-finalized', `meeting:${ID}`, { payload: { id: ID } })
  await vi.waitFor(() => expect(asked()).toBe(1))

  const [call] = fileProposals([{ name: 'add_todo', args: { text: 'Call Ann' } }], 'schedule')
  const chat = await conversation()
  const yes = await chat.add({ role: 'user', content: 'Yes, please' })
  await answerApprovalChip('act_ok', call!.id, yes.ts)
  await vi.waitFor(() => expect(listTodos()).toMatchObject([{ text: 'Call Ann' }]))
  await vi.waitFor(() =>
    expect(chat.rows.at(-1)).toMatchObject({ content: 'Done: “Add a to-do: Call Ann”.', answers: yes.ts }),
  )
  search.resolve(saying({ loops: [], resolved: [] }))
  await vi.waitFor(() => expect(JSON.parse(readData('bot/inbox.json')).events).toEqual([]))
})

test('work that takes longer than 20 minutes is not done a second time beside the first', async () => {
  vi.useFakeTimers({ now: new Date('2026-11-12T09:00:00Z'), toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const reply = Promise.withResolvers<object>()
  answer(IN_HOUSE, () => reply.promise)
  startQueueRunner()
  writeData('data/clips/2026-11-12/pricing/content.md', 'Two tiers are enough for everybody. '.repeat(5))
  const payload = { id: '2026-11-12/pricing', title: 'Pricing', source: '', url: '', day: '2026-11-12' }
  queueWork('clip-saved', 'clip:pricing', { payload })
  const inbox = (expected: object) =>
    vi.waitFor(() => expect(JSON.parse(readData('bot/inbox.json'))).toMatchObject(expected))
  await vi.waitFor(() => expect(asked()).toBe(1))
  vi.advanceTimersByTime(20 * MINUTE)
  await inbox({ events: [{ status: 'pending', attempts: 1 }] })

  vi.advanceTimersByTime(MINUTE)
  void runQueue()
  await inbox({ events: [{ status: 'running', attempts: 1 }] })
  reply.resolve(saying({ gist: 'Two tiers are enough.', topic: 'work' }))
  await inbox({ events: [], done: [{ key: 'clip:pricing' }] })
  expect(asked()).toBe(1)
})

test('a clip that the model refuses does not hold back the other clips', async () => {
  const words = 'Two tiers are enough for everybody, and nobody needs a third one, says the study. '
  answer(IN_HOUSE, ({ body }) =>
    body.includes('forbidden') ? { status: 400 } : saying({ gist: 'Two tiers are enough.', topic: 'work' }),
  )
  startQueueRunner()
  for (const name of ['forbidden', 'pricing']) {
    writeData(`data/clips/2026-11-12/${name}/content.md`, `${words.repeat(2)} (${name})`)
    const payload = { id: `2026-11-12/${name}`, title: name, source: '', url: '', day: '2026-11-12' }
    queueWork('clip-saved', `clip:${name}`, { payload })
  }
  await vi.waitFor(() =>
    expect(JSON.parse(readData('bot/inbox.json'))).toMatchObject({
      events: [{ key: 'clip:forbidden', status: 'pending', attempts: 1 }],
      done: [{ key: 'clip:pricing' }],
    }),
  )
  expect((await loadMemories()).map(({ body }) => body).join()).toContain('Two tiers are enough.')
})

test('the mail is searched by the clock, but not in a meeting', async () => {
  vi.stubEnv('OMBREL_FOLLOWUPS_MAIL', '1')
  vi.useFakeTimers({ now: new Date('2026-11-12T09:00:00'), toFake: ['Date', 'setInterval', 'clearInterval'] })
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const searched = () => log.mock.calls.some(([line]) => String(line).startsWith('[followUps] mail: '))
  startQueueRunner()
  setRunningWork({ isRecording: true })
  vi.advanceTimersByTime(MINUTE)
  await setImmediate()
  expect(searched()).toBe(false)
  setRunningWork({ isRecording: false })
  vi.advanceTimersByTime(MINUTE)
  await vi.waitFor(() => expect(searched()).toBe(true))
})

test('a summary that has failed is tried again every half hour', async () => {
  vi.stubEnv('OMBREL_FINALIZE_NO_CLI', '1')
  vi.useFakeTimers({ now: new Date('2026-11-12T09:00:00'), toFake: ['Date', 'setInterval', 'clearInterval'] })
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  const id = '2026-11-12/08-00-00_launch'
  const times = { started_at: '2026-11-12T07:00:00Z', ended_at: '2026-11-12T07:30:00Z' }
  storeMeeting(id, { title: 'Launch', ...times }, { 'transcript.md': `${talk(24)}\n` })
  const tries = () => requests.filter(({ body }) => body.includes('TRANSCRIPT')).length
  const pass = async (minutes: number) => {
    for (let at = 0; at < minutes; at++) {
      vi.advanceTimersByTime(MINUTE)
      await setImmediate()
    }
  }
  answer(PREMIUM, { status: 500 })
  answer(IN_HOUSE, { status: 500 })
  startQueueRunner()
  await pass(29)
  expect(tries()).toBe(0)
  await pass(1)
  await vi.waitFor(() => expect(readPending()[id]).toMatchObject({ notified: 'error' }))
  const before = tries()
  await pass(29)
  expect(tries()).toBe(before)
  await pass(1)
  await vi.waitFor(() => expect(tries()).toBeGreaterThan(before))
})

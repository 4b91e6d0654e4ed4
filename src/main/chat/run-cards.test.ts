import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentRun } from '../../shared/contract/bot-chat.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData } from '../../testing/stored-meeting.ts'
import { conversation } from './conversation.ts'
import { addRunStep, updateRun } from './run-cards.ts'

const pushed: unknown[] = []
const window = { send: (event: string, payload: unknown) => pushed.push([event, payload]) }

useFreshHome()
useBareDesktop({ windows: { all: () => [window] as never } })
beforeEach(() => {
  pushed.splice(0)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => void vi.useRealTimers())

const storedRun = (): AgentRun => JSON.parse(readData('bot/conversation.json')).messages[0].run
const run: AgentRun = { id: 'r', agent: 'claude', task: 'Fix it', state: 'running', startedAt: 1, steps: [] }
const card = { role: 'assistant' as const, content: '', interim: true, run, quotesOthers: false }

test('windows get each step at once, and the steps of two seconds are stored together', async () => {
  await (await conversation()).add(card)
  for (let step = 1; step <= 41; step++) await addRunStep('r', `step ${step}`)
  expect([pushed.length, pushed[0]]).toEqual([41, ['bot:run', { id: 'r', patch: { steps: ['step 1'] } }]])
  expect(storedRun().steps).toEqual([])
  vi.advanceTimersByTime(2000)
  await vi.waitFor(() => expect(storedRun().steps).toHaveLength(40))
  expect(storedRun().steps[0]).toBe('step 2')
})

test('the end of a run, and what becomes of it later, are stored at once', async () => {
  await (await conversation()).add(card)
  await addRunStep('r', 'step')
  await updateRun('r', { state: 'done', endedAt: 2 })
  expect(storedRun()).toEqual({ ...run, steps: ['step'], state: 'done', endedAt: 2 })
  await updateRun('r', { undone: true })
  expect(storedRun().undone).toBe(true)
  expect(vi.getTimerCount()).toBe(0)
})

test('a change to a run whose row was deleted does nothing', async () => {
  await updateRun('gone', { state: 'done' })
  expect([pushed, (await conversation()).rows]).toEqual([[], []])
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { setRunningWork } from '../../foundation/running-work.ts'
import { saveMemory } from '../../memory/change-memories.ts'
import { readMemory } from '../../memory/memories.ts'
import { tidyAtNight } from './night.ts'

const user = { idleSeconds: 0 }
vi.mock('../../memory/agent-skills.ts', () => ({ refreshAgentSkillMemories: async () => {} }))

useFreshHome()
useBareDesktop({ windows: { all: () => [] }, power: { idleSeconds: () => user.idleSeconds } })
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  user.idleSeconds = 0
})
afterEach(() => {
  setRunningWork({ isRecording: false })
  vi.useRealTimers()
})

/** Checks at a local time whether the night's work is done. */
async function isTidiedAt(time: string): Promise<boolean> {
  vi.setSystemTime(new Date(time))
  await tidyAtNight()
  return JSON.parse(readData('bot/gardener.json')).lastRunAt === Date.now()
}

test('the memories are tidied once a night, or after two days when nobody uses the computer', async () => {
  writeData('bot/gardener.json', JSON.stringify({ lastRunAt: Date.parse('2026-11-01T03:00'), other: 1 }))
  expect(await isTidiedAt('2026-11-02T02:59')).toBe(false)
  expect(await isTidiedAt('2026-11-02T03:00')).toBe(true)
  expect(await isTidiedAt('2026-11-02T03:10')).toBe(false)
  user.idleSeconds = 600
  expect(await isTidiedAt('2026-11-04T02:00')).toBe(false)
  user.idleSeconds = 0
  expect(await isTidiedAt('2026-11-04T12:00')).toBe(false)
  user.idleSeconds = 600
  setRunningWork({ isRecording: true })
  expect(await isTidiedAt('2026-11-04T12:10')).toBe(false)
  setRunningWork({ isRecording: false })
  expect(await isTidiedAt('2026-11-04T12:20')).toBe(true)
  expect(JSON.parse(readData('bot/gardener.json')).other).toBe(1)
})

test('only projects that were quiet for two weeks are paused', async () => {
  const now = Date.parse('2026-11-02T03:00')
  vi.setSystemTime(now)
  const daysAgo = (days: number) => now - days * 24 * 60 * 60_000
  await saveMemory({ name: 'quiet', type: 'project', date: daysAgo(15) })
  await saveMemory({ name: 'busy', type: 'project', date: daysAgo(13) })
  await saveMemory({ name: 'done', type: 'project', state: 'done', date: daysAgo(15) })
  await saveMemory({ name: 'guess', type: 'project', status: 'provisional', date: daysAgo(15) })
  await tidyAtNight()
  const states = ['quiet', 'busy', 'done', 'guess'].map((name) => readMemory(name)?.state)
  expect(states).toEqual(['paused', undefined, 'done', undefined])
  expect(readMemory('quiet')?.updatedAt).toBe(daysAgo(15))
})

/*
 * Checks what the user sees of a scheduled task while the core is still answering and after it has
 * refused. Each test loads the module anew with a single task in its list.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Schedule } from '../../src/shared/contract/bot-schedules.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const stretch: Schedule = {
  id: '1',
  title: 'Stretch',
  instruction: 'Remind me: Stretch',
  origin: 'user',
  spec: { kind: 'daily', hh: 9, mm: 0 },
  enabled: true,
  createdAt: 0,
  nextRunAt: 5,
}

let core: ReturnType<typeof installFakeCore>
let known: typeof import('./known-schedules.ts')

beforeEach(async () => {
  // Without this, the import below would return the module of the previous test, with its list and
  // its fake core.
  vi.resetModules()
  core = installFakeCore({ 'bot:schedules': () => [stretch] })
  known = await import('./known-schedules.ts')
  await known.loadSchedules()
})

test('a task shows as paused at once, and as running again when the core refuses', async () => {
  known.setScheduleEnabled(stretch, false)
  // Checked before anything is awaited, so the change must show without an answer.
  expect(known.useSchedules.getState().items).toEqual([{ ...stretch, enabled: false }])
  await vi.waitFor(() => expect(core.said).toEqual(['no answer']))
  expect(known.useSchedules.getState().items).toEqual([stretch])
})

test('says that a task is running only after the core has started it', async () => {
  await known.runSchedule(stretch, 'Running')
  // Only the second run gets an answer.
  core.answers['bot:scheduleRunNow'] = () => {}
  await known.runSchedule(stretch, 'Running')
  expect(core.said).toEqual(['no answer', 'Running'])
})

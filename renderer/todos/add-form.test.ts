/*
 * Tests the state of the form without drawing it, against a fake core whose answers each test
 * sets. The form module is loaded afresh before each test, so no title or field reaches the next
 * one. The clock stands at 14:35 on 29 September 2026, which decides the proposed times and which
 * times count as past.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { NewSchedule, Schedule } from '../../src/shared/contract/bot-schedules.ts'
import { installFakeCore } from '../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let form: typeof import('./add-form.ts')

beforeEach(async () => {
  // Must come before the import, which would otherwise return the cached module with the store of
  // the previous test.
  vi.resetModules()
  vi.useFakeTimers({ now: new Date(2026, 8, 29, 14, 35), toFake: ['Date'] })
  core = installFakeCore({})
  form = await import('./add-form.ts')
})
afterEach(() => {
  vi.useRealTimers()
})

const state = () => form.useAddForm.getState()

test.each([
  ['14:35', '2026-09-29', '15:00'],
  ['23:30', '2026-09-30', '00:00'],
])('at %s the form proposes the next full hour for a reminder', (clock, date, time) => {
  // Without a zone, the string is read as local time. From 23:30 the next full hour is midnight,
  // so the proposed date has to move on as well.
  vi.setSystemTime(new Date(`2026-09-29T${clock}`))
  form.toggleForm('reminder')
  expect(state().fields).toMatchObject({ repeat: 'once', date, time })
})

test('adds the task once, and keeps the form open until the core has stored it', async () => {
  const created: NewSchedule[] = []
  const at = new Date(2026, 8, 29, 14, 36).getTime()
  form.toggleForm('reminder')
  form.useAddForm.setState({ title: ' Pay rent ' })
  form.changeFields({ time: '14:35' })
  // 14:35 is the current minute and no longer ahead, so `addTask` returns before it asks the core.
  await form.addTask()
  expect(core.asked).toEqual([])

  form.changeFields({ time: '14:36' })
  // The core has no answer for this request yet, so it fails and the form must keep its title.
  await form.addTask()
  expect(core.said).toEqual(['Pick a time that is still ahead.', 'no answer'])
  expect(state()).toMatchObject({ kind: 'reminder', title: ' Pay rent ', isAdding: false })

  core.answers['bot:scheduleCreate'] = (input) => {
    created.push(input)
    return { nextRunAt: at } as Schedule
  }
  // The second call finds `isAdding` set by the first and returns, so one task is created.
  await Promise.all([form.addTask(), form.addTask()])
  expect(created).toEqual([{ title: 'Pay rent', spec: { kind: 'once', at } }])
  expect(core.said[2]).toBe('Reminder set for today 14:36')
  expect(state()).toMatchObject({ kind: null, title: '' })
})

test('a typed title stays when the user leaves the screen, and is carried over to the other form', () => {
  form.toggleForm('reminder')
  form.closeUntouchedForm()
  expect(state().kind).toBeNull()

  form.toggleForm('reminder')
  form.useAddForm.setState({ title: 'Water the plants' })
  form.closeUntouchedForm()
  form.toggleForm('routine')
  expect(state()).toMatchObject({ kind: 'routine', title: 'Water the plants', fields: { repeat: 'daily' } })
})

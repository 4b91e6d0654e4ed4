/*
 * Checks which one-time reminders `cancelReminders` deletes and which it leaves. Both tests set
 * reminders at a fixed time, mark something as done and look at what is still listed. The first
 * varies the wording, the second the order in time.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { reminderOf } from '../../shared/tasks/plain-reminder.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { changeSchedule } from '../tasks/schedules/schedule-store.ts'
import { createSchedule, listSchedules } from '../tasks/schedules/schedules.ts'
import { cancelReminders } from './cancel-reminders.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
// Without a zone this is 10:00 local time, like the times in `remind`. Timers stay real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-11-15T10:00') }))

function remind(title: string, time: string, words = title) {
  const spec = { kind: 'once', at: new Date(`2026-11-15T${time}`).getTime() }
  return createSchedule({ title, instruction: reminderOf(words), spec, origin: 'user', quotesOthers: false })
}

test.each([
  ['Call Ann', 'Call Ann about the contract'],
  ['Feed the cat', "Feed the neighbour's cat"],
  ['Write to Ann', 'Write about Ann'],
  ['Take bus 7', 'Take bus 8'],
  ['给妈妈打电话', '给妈妈打电话说生日的事'],
])('who has done "%s" is still reminded of "%s"', (done, other) => {
  // The title equals what is done, but the instruction is what gets compared, so this one stays.
  remind(done, '17:00', other)
  remind(done, '17:00', `${done}.`)
  cancelReminders([done])
  expect(listSchedules()).toMatchObject([{ instruction: reminderOf(other) }])
})

test('who has taken the pill of the morning is still reminded of that of the evening', () => {
  const [morning] = [remind('Take the pill', '11:00'), remind('Take the pill', '21:00')]
  vi.setSystemTime(new Date('2026-11-15T11:05'))
  // Although disabled, it still counts as an earlier reminder when the others are compared.
  changeSchedule(morning!.id, (task) => ({ ...task, enabled: false, endedAt: Date.now() }))
  // What was put off is done as well.
  remind('Take the pill', '12:00')
  // 21:00 was set at 10:00, before 11:00 rang, so it stays; 12:00 was set at 11:05, after that, so
  // it goes.
  cancelReminders(['take the pill'])
  const coming = listSchedules().filter(({ enabled }) => enabled)
  expect(coming.map(({ nextRunAt }) => new Date(nextRunAt).getHours())).toEqual([21])
})

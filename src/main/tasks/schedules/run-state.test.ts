import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Schedule, ScheduleSpec } from '../../../shared/contract/bot-schedules.ts'
import { afterBegin, afterPutOff, lateSince, stepFor, taskToRun } from './run-state.ts'

beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
afterEach(() => void vi.unstubAllEnvs())

const moment = (local: string) => new Date(local).getTime()
const at9 = { hh: 9, mm: 0 }
const daily: ScheduleSpec = { kind: 'daily', ...at9 }
const REMINDER = 'Remind me: Pills'
const WORK = 'Write a brief'

function task(spec: ScheduleSpec, instruction: string, nextRunAt: string, more = {}): Schedule {
  const facts = { id: 'x', title: 'Pills', origin: 'user', enabled: true, createdAt: 0 } as const
  return { ...facts, instruction, spec, nextRunAt: moment(nextRunAt), ...more }
}

// 3 October 2026 is a Saturday. The computer was off from Friday evening on. The last column says when the run was due
// that is made up for; without one, there is none.
test.each<[string, ScheduleSpec, string, string, string, string?]>([
  [
    'a brief a moment after its time',
    daily,
    WORK,
    '2026-10-03T09:00',
    '2026-10-05T09:05',
    '2026-10-05T09:00',
  ],
  ['a brief in the afternoon', daily, WORK, '2026-10-03T09:00', '2026-10-05T16:00'],
  ['a daily reminder', daily, REMINDER, '2026-10-03T09:00', '2026-10-05T16:00', '2026-10-05T09:00'],
  ['a daily reminder that comes again in an hour', daily, REMINDER, '2026-10-03T09:00', '2026-10-05T08:00'],
  [
    'the rent',
    { kind: 'monthly', day: 3, ...at9 },
    REMINDER,
    '2026-10-03T09:00',
    '2026-10-05T08:00',
    '2026-10-03T09:00',
  ],
  [
    'a reminder, after five weeks',
    { kind: 'once', at: moment('2026-10-03T09:00') },
    REMINDER,
    '2026-10-03T09:00',
    '2026-11-07T08:00',
    '2026-10-03T09:00',
  ],
  [
    'work to do once',
    { kind: 'once', at: moment('2026-10-03T09:00') },
    WORK,
    '2026-10-03T09:00',
    '2026-10-05T08:00',
  ],
  ['a routine from the time before the clock was right', daily, WORK, '1970-01-02T09:00', '2026-10-05T16:00'],
])('after days with the computer off: %s', (_, spec, instruction, nextRunAt, now, dueAt) => {
  const missed = task(spec, instruction, nextRunAt)
  expect(stepFor(missed, moment(now), false)).toBe(dueAt ? 'run' : 'skip')
  if (!dueAt) return
  expect(lateSince(taskToRun(missed, moment(now)), moment(now))).toBe(moment(dueAt))
  expect(afterBegin(missed, moment(now))).toMatchObject({ retryFromAt: moment(dueAt) })
})

test('in a meeting, a reminder comes on time, and work waits until the end, but at most two hours', () => {
  const at = (time: string) => moment(`2026-10-05T${time}`)
  expect(stepFor(task(daily, REMINDER, '2026-10-05T09:00'), at('09:00'), true)).toBe('run')

  const work = task(daily, WORK, '2026-10-05T09:00')
  expect(stepFor(work, at('09:00'), true)).toBe('putOff')
  const waiting = afterPutOff(work, at('09:00'))
  const steps = ['09:01', '10:59', '11:01'].map((time) => stepFor(waiting, at(time), true))
  expect(steps).toEqual(['wait', 'putOff', 'run'])
  expect(stepFor(waiting, at('09:01'), false)).toBe('run')
})

test('what was put off before the computer was switched off comes later if it is due only once, and is otherwise put off anew', () => {
  const [friday, monday] = [moment('2026-10-02T09:00'), moment('2026-10-05T09:10')]
  const once = afterPutOff(task({ kind: 'once', at: friday }, WORK, '2026-10-02T09:00'), friday)
  expect(stepFor(once, monday, false)).toBe('run')
  const routine = afterPutOff(task(daily, WORK, '2026-10-02T09:00'), friday)
  expect(stepFor(routine, monday, true)).toBe('putOff')
  expect(afterPutOff(routine, monday)).toMatchObject({ deferredFromAt: monday })
})

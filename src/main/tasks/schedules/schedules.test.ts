import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ScheduleSpec } from '../../../shared/contract/bot-schedules.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { remindOfTodo } from '../reminder-from-todo.ts'
import { addTodo, listTodos, listWholeTodos, setTodoDue, updateTodoText } from '../todos.ts'
import { adjustToClock, recordRunDelivered, requestRetry } from './record-runs.ts'
import { afterBegin, afterMiss, withoutRetries } from './run-state.ts'
import { BY_USER, setScheduleEnabled, updateSchedule } from './schedule-changes.ts'
import { changeSchedule, schedulesChanged } from './schedule-store.ts'
import {
  createSchedule,
  deleteSchedule,
  findSchedule,
  listSchedules,
  reminderSet,
  restoreSchedule,
  runScheduleNow,
  runWanted,
} from './schedules.ts'

const pushed = vi.fn()
useFreshHome()
useBareDesktop({ windows: { all: () => [{ send: pushed }] as never } })
beforeEach(() => void vi.useFakeTimers({ now: moment('2026-10-01T10:00') }))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  pushed.mockClear()
})

function moment(local: string): number {
  return new Date(local).getTime()
}

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAILY: ScheduleSpec = { kind: 'daily', hh: 9, mm: 0 }

const make = (title: string, spec: ScheduleSpec = DAILY, more = {}) =>
  createSchedule({ title, instruction: 'Do it', spec, origin: 'user', quotesOthers: false, ...more })

const reminder = (title: string, inMs = HOUR) => make(title, { kind: 'once', at: Date.now() + inMs })

test('listing fails when the file of tasks or to-dos is damaged, until a new file is written', () => {
  writeData('bot/schedules.json', '{"schedules": [')
  writeData('bot/todos.json', '{"todos": [')
  expect(listSchedules).toThrow("can't be read")
  expect(listWholeTodos).toThrow("can't be read")
  make('Stretch')
  addTodo('Buy milk', 'manual')
  expect([...listSchedules(), ...listWholeTodos()]).toHaveLength(2)
})

test('a new task is stored, and pages and hooks are told about it', () => {
  const heard = vi.fn()
  const stops = [schedulesChanged.on(() => heard('changed')), reminderSet.on((at) => heard(at))]
  const rent = make(` ${'x'.repeat(90)}`, DAILY, { runner: 'claude', workspaceId: 'w1' })
  const call = reminder('Call Ann')
  for (const stop of stops) stop()

  expect(rent).toMatchObject({ title: 'x'.repeat(80), runner: 'claude', workspaceId: 'w1', enabled: true })
  expect(rent.nextRunAt).toBe(moment('2026-10-02T09:00'))
  expect(heard.mock.calls.flat()).toEqual(['changed', 'changed', call.spec.kind === 'once' && call.spec.at])
  expect(pushed.mock.calls).toEqual([['bot:schedulesChanged'], ['bot:schedulesChanged']])
  expect(JSON.parse(readData('bot/schedules.json'))).toEqual({ schedules: [rent, call] })
  setScheduleEnabled(call.id, false)
  expect(listSchedules().map(({ id }) => id)).toEqual([rent.id, call.id])

  expect(() => make(' ')).toThrow('The task needs a title.')
  expect(() => make('x', DAILY, { instruction: ' ' })).toThrow('The task needs an instruction.')
})

test('a task is found by its id, its title or words of the title', () => {
  const [brief, rung, evening] = [make('Morning brief'), make('Brief'), make('Brief')]
  setScheduleEnabled(rung.id, false)
  expect([evening.id, 'brief', 'morning', ' ', 'noon'].map((words) => findSchedule(words)?.id)).toEqual([
    evening.id,
    evening.id,
    brief.id,
    undefined,
    undefined,
  ])
  make('Brief')
  expect(findSchedule('Brief')).toBe(null)
  const runs: string[] = []
  const stop = runWanted.on((id) => void runs.push(id))
  runScheduleNow(brief.id)
  stop()
  expect(runs).toEqual([brief.id])
  expect(() => runScheduleNow('Morning brief')).toThrow('Scheduled task not found')
})

test('invalid entries of the file are left out, and invalid fields removed from the others', () => {
  const whole = {
    ...make('Whole'),
    runner: 'hal',
    origin: undefined,
    retryAt: 'soon',
    folder: 7,
    lastRunAt: 5,
  }
  const odd = [
    null,
    'x',
    { ...whole, id: 7 },
    { ...whole, spec: { kind: 'every', n: 1, hh: 9, mm: 0, anchor: 1e300 } },
    { ...whole, nextRunAt: null },
  ]
  writeData('bot/schedules.json', { schedules: [...odd, whole] })
  const { runner, retryAt, folder, ...kept } = whole
  expect(listSchedules()).toEqual([{ ...kept, origin: 'user' }])
})

// Each case has: who wrote the task, whether the assistant had read no texts of others before the change, whether the
// user wants the change, and whether it has a new instruction. The last two are the result: who counts as the author
// now, and whether the change could choose another runner.
test.each([
  ['user', true, true, true, 'user', true],
  ['user', true, false, true, 'user', true],
  ['user', false, true, true, 'model', false],
  ['user', false, false, true, 'model', false],
  ['user', true, false, false, 'user', true],
  ['user', false, false, false, 'user', true],
  ['model', true, true, true, 'user', true],
  ['model', true, false, true, 'model', false],
  ['model', false, true, true, 'model', false],
  ['model', false, false, true, 'model', false],
  ['model', true, false, false, 'model', false],
  ['model', false, false, false, 'model', false],
] as const)(
  'changing a task written by the %s (clean: %s, confirmed: %s, new instruction: %s)',
  (origin, clean, confirm, rewrites, then, isReassigned) => {
    const task = make('Report', DAILY, { origin, runner: 'codex', workspaceId: 'w1' })
    const [before, workspace] = origin === 'user' ? ['codex', 'w1'] : []
    expect([task.runner, task.workspaceId]).toEqual([before, workspace])
    const patch = { runner: 'claude', workspaceId: null, ...(rewrites && { instruction: 'Else' }) }
    const after = updateSchedule(task.id, patch, { clean, confirm, quotesOthers: false })
    expect([after.origin, after.runner, after.workspaceId]).toEqual(
      isReassigned ? [then, 'claude', undefined] : [then, before, workspace],
    )
    expect(after.instruction).toBe(rewrites ? 'Else' : 'Do it')
  },
)

test('a change with an invalid part changes nothing, and new times cancel retries and postponed runs', () => {
  const task = make('Water the plants', { kind: 'every', n: 3, hh: 11, mm: 0, anchor: 0 })
  changeSchedule(task.id, (stored) => ({ ...stored, deferredFromAt: 1 }))
  requestRetry(task.id)
  expect(() => updateSchedule(task.id, { title: 'Other', spec: { kind: 'never' } }, BY_USER)).toThrow(
    '`kind` must be',
  )
  expect(listSchedules()).toMatchObject([{ title: 'Water the plants', retryCount: 1 }])

  vi.setSystemTime(moment('2026-10-02T08:00'))
  const later = updateSchedule(task.id, { spec: { kind: 'every', n: 3, hh: 9, mm: 0 } }, BY_USER)
  expect(later).not.toHaveProperty('retryAt')
  expect(later).not.toHaveProperty('deferredFromAt')
  expect(later.nextRunAt).toBe(moment('2026-10-04T09:00'))
  const anew = updateSchedule(task.id, { spec: { kind: 'every', n: 4, hh: 9, mm: 0 } }, BY_USER)
  expect(anew.nextRunAt).toBe(moment('2026-10-02T09:00'))
  expect(() => updateSchedule('gone', {}, BY_USER)).toThrow('Scheduled task not found')
})

test('the newest words behind a task still say what it was made for after a change', () => {
  const words = { title: 'Report', instruction: 'Mail Ben', asked: 'Hi\nMail Ben my report every Friday' }
  const { id } = createSchedule({ ...words, spec: DAILY, origin: 'user', quotesOthers: false })
  const change = { confirm: false, clean: true, quotesOthers: false, asked: 'Thanks\nAdd the weather' }
  expect(updateSchedule(id, { instruction: 'Mail Ben the weather, too' }, change).asked).toBe(
    'Hi\nThanks\nMail Ben my report every Friday — Add the weather',
  )
})

test('switching a task on again skips missed runs, and a reminder needs a time in the future', () => {
  const [routine, call] = [make('Brief'), reminder('Call Ann')]
  requestRetry(routine.id)
  expect(setScheduleEnabled(routine.id, false)).not.toHaveProperty('retryAt')
  setScheduleEnabled(call.id, false)
  expect(setScheduleEnabled(call.id, true)).toMatchObject({ enabled: true, nextRunAt: call.nextRunAt })
  setScheduleEnabled(call.id, false)

  vi.setSystemTime(moment('2026-10-05T10:00'))
  expect(setScheduleEnabled(routine.id, true).nextRunAt).toBe(moment('2026-10-06T09:00'))
  expect(() => setScheduleEnabled(call.id, true)).toThrow('That time is already in the past')
  expect(findSchedule(call.id)?.enabled).toBe(false)
  const spec = { kind: 'once', at: Date.now() + HOUR }
  expect(updateSchedule(call.id, { spec }, BY_USER)).toMatchObject({ enabled: true, nextRunAt: spec.at })
  setScheduleEnabled(call.id, false)
  expect(updateSchedule(call.id, { spec: DAILY }, BY_USER).enabled).toBe(true)
  setScheduleEnabled(call.id, false)
  expect(updateSchedule(call.id, { spec: { ...DAILY, hh: 8 } }, BY_USER).enabled).toBe(false)
})

test('a deleted task can be restored, and does not make up for missed runs', () => {
  const [routine, call, later] = [make('Brief'), reminder('Call Ann'), reminder('Call Bo', 48 * HOUR)]
  requestRetry(routine.id)
  const deleted = [routine, call, later].map(({ id }) => deleteSchedule(id)!)
  expect(deleteSchedule(routine.id)).toBeNull()
  restoreSchedule(deleted[2])
  expect(listSchedules()).toEqual([later])

  vi.setSystemTime(moment('2026-10-02T09:01'))
  for (const task of [...deleted, 'x']) restoreSchedule(task)
  expect(listSchedules()).toEqual([
    { ...routine, nextRunAt: moment('2026-10-03T09:00') },
    later,
    { ...call, enabled: false },
  ])
})

test('a run that failed without network is tried again up to five times', () => {
  const task = make('Brief')
  const failedAt = Date.now()
  const waits = Array.from({ length: 5 }, () => {
    expect(requestRetry(task.id)).toBe(true)
    const wait = findSchedule(task.id)!.retryAt! - Date.now()
    vi.advanceTimersByTime(wait)
    return wait
  })
  expect(waits.map((wait) => wait / MINUTE)).toEqual([0.5, 1, 2, 5, 5])
  expect(findSchedule(task.id)).toMatchObject({ retryCount: 5, retryFromAt: failedAt })
  expect(requestRetry(task.id)).toBe(false)
  expect(findSchedule(task.id)).toEqual(task)

  requestRetry(task.id)
  recordRunDelivered(task.id)
  pushed.mockClear()
  recordRunDelivered(task.id)
  expect(findSchedule(task.id)).toEqual(task)
  expect(pushed).not.toHaveBeenCalled()
  expect(requestRetry('gone')).toBe(false)

  // A routine that was switched off while it ran is not tried again. A reminder is, since it is always off by then.
  const call = reminder('Call Ann')
  const retried = [task, call].map(({ id }) => {
    setScheduleEnabled(id, false)
    return requestRetry(id)
  })
  expect(retried).toEqual([false, true])
})

test('routines keep their time of day when the clock is set back or the user travels', () => {
  const [routine, call] = [make('Brief'), reminder('Call Ann', 24 * HOUR)]
  vi.setSystemTime(moment('2026-09-01T08:00'))
  adjustToClock()
  expect(findSchedule(routine.id)?.nextRunAt).toBe(moment('2026-09-01T09:00'))
  expect(findSchedule(call.id)).toEqual(call)

  vi.stubEnv('TZ', 'America/New_York')
  adjustToClock()
  expect(findSchedule(routine.id)?.nextRunAt).toBe(Date.parse('2026-09-01T13:00:00Z'))
  pushed.mockClear()
  adjustToClock()
  vi.setSystemTime(moment('2026-09-01T09:00'))
  adjustToClock()
  expect(pushed).not.toHaveBeenCalled()
})

test.each([
  ['a little after midnight', 'Europe/Berlin', '2026-10-02T00:30', 'America/Los_Angeles'],
  ['late in the evening', 'America/Los_Angeles', '2026-10-02T22:00', 'Asia/Tokyo'],
])('"every second Friday", set %s, stays on Fridays on a journey', (_, home, setAt, away) => {
  vi.stubEnv('TZ', home)
  vi.setSystemTime(moment(setAt))
  const { id } = make('Invoices', { kind: 'every', n: 14, hh: 9, mm: 0, anchor: 0 })
  updateSchedule(id, { spec: { kind: 'every', n: 14, hh: 8, mm: 0 } }, BY_USER)
  vi.setSystemTime(moment('2026-10-10T12:00'))
  changeSchedule(id, (task) => afterMiss(task, Date.now()))
  vi.stubEnv('TZ', away)
  adjustToClock()
  expect(findSchedule(id)?.nextRunAt).toBe(moment('2026-10-16T08:00'))
  // The user can choose the other Friday, and another day.
  for (const firstDay of ['2026-10-23', '2026-10-15']) {
    const moved = updateSchedule(id, { spec: { kind: 'every', n: 14, hh: 8, mm: 0, firstDay } }, BY_USER)
    expect(moved.nextRunAt).toBe(moment(`${firstDay}T08:00`))
  }
})

test('after a journey to the east, a routine runs late and not a day later', () => {
  vi.stubEnv('TZ', 'America/New_York')
  vi.setSystemTime(Date.parse('2026-10-02T00:00:00Z'))
  const [passed, ahead] = [make('Brief'), make('Lunch', { kind: 'daily', hh: 12, mm: 0 })]
  // It is now 10:00 in Berlin, where 9:00 has passed. In New York it hadn't.
  vi.setSystemTime(Date.parse('2026-10-02T08:00:00Z'))
  vi.stubEnv('TZ', 'Europe/Berlin')
  adjustToClock()
  expect(findSchedule(passed.id)?.nextRunAt).toBe(moment('2026-10-02T09:00'))
  expect(findSchedule(ahead.id)?.nextRunAt).toBe(moment('2026-10-02T12:00'))
})

test('a weekly routine whose time the clock skips on a long flight runs late, and not a week later', () => {
  vi.stubEnv('TZ', 'America/Los_Angeles')
  vi.setSystemTime(moment('2026-10-01T12:00'))
  const { id } = make('Report', { kind: 'weekly', dow: 5, hh: 9, mm: 0 })
  vi.stubEnv('TZ', 'Asia/Tokyo')
  vi.setSystemTime(moment('2026-10-02T15:00'))
  adjustToClock()
  expect(findSchedule(id)?.nextRunAt).toBe(moment('2026-10-02T09:00'))
})

test('a to-do with a time becomes one reminder, even if the user clicks twice', () => {
  const { id } = addTodo('Call Ann today at 15:00', 'manual')
  const at = moment('2026-10-01T15:00')
  expect([remindOfTodo(id), remindOfTodo(id)]).toEqual([at, at])
  expect(listTodos()).toEqual([])
  expect(listSchedules()).toMatchObject([
    { instruction: 'Remind me: Call Ann today at 15:00', spec: { kind: 'once', at }, origin: 'user' },
  ])

  const late = addTodo('Call Bo today at 9:00', 'manual')
  expect(() => remindOfTodo(late.id)).toThrow('That time has already passed.')
  setTodoDue(late.id, null)
  expect(() => remindOfTodo(late.id)).toThrow('That note has no time to remind you at.')
  expect(listTodos()).toHaveLength(1)
  expect(listSchedules()).toHaveLength(1)
})

test.each([
  ['Call Ann tomorrow at 3pm', 'Call Ann today at 3pm'],
  ['Ask the bank next Monday at 9:00', 'Ask the bank today at 9:00'],
  ['下周一上午9点交报告', '今天上午9点交报告'],
])('the reminder for the to-do "%s" says "%s"', (note, words) => {
  const { id } = addTodo(note, 'manual')
  remindOfTodo(id)
  expect(findSchedule(id)).toMatchObject({ title: words, instruction: `Remind me: ${words}` })
})

test.each([
  ['Your flight leaves tomorrow at 9', 'Your flight leaves today at 9'],
  ['Call the bank today', 'Call the bank today'],
])('"%s" says "%s" when the reminder is moved to the next day', (before, after) => {
  const { id } = reminder(before, HOUR)
  updateSchedule(id, { instruction: `Remind me: ${before}` }, BY_USER)
  const moved = updateSchedule(id, { spec: { kind: 'once', at: Date.now() + 22 * HOUR } }, BY_USER)
  expect(moved).toMatchObject({ title: after, instruction: `Remind me: ${after}` })
})

test('a weekly report comes once on a day that a flight to the west repeats', () => {
  vi.stubEnv('TZ', 'Asia/Tokyo')
  vi.setSystemTime(moment('2026-10-01T12:00'))
  const { id } = make('Report', { kind: 'weekly', dow: 5, hh: 21, mm: 0 })
  vi.setSystemTime(moment('2026-10-02T21:00'))
  changeSchedule(id, (task) => withoutRetries(afterBegin(task, Date.now())))
  vi.setSystemTime(moment('2026-10-03T08:00'))
  vi.stubEnv('TZ', 'America/Los_Angeles')
  adjustToClock()
  expect(findSchedule(id)?.nextRunAt).toBe(moment('2026-10-09T21:00'))
})

test('"tomorrow" in a to-do that was rewritten or moved is the day for which the user is reminded', () => {
  const [moved, rewritten] = [addTodo('Call Ann tomorrow at 3pm', 'manual'), addTodo('Call Bo', 'manual')]
  setTodoDue(moved.id, '2026-10-06')
  vi.setSystemTime(moment('2026-10-04T12:00'))
  updateTodoText(rewritten.id, 'Call Bo tomorrow at 3pm')
  for (const { id } of [moved, rewritten]) remindOfTodo(id)
  expect(listSchedules().map(({ title }) => title)).toEqual(['Call Bo today at 3pm', 'Call Ann today at 3pm'])
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { actionTicked, getActionState } from './action-ticks.ts'
import { todosChanged } from './todo-store.ts'
import {
  addTodo,
  addTodoWithId,
  deleteTodo,
  dueSuffix,
  findTodo,
  listTodos,
  restoreTodo,
  setTodoDone,
  setTodoDue,
  updateTodoText,
} from './todos.ts'

const pushed = vi.fn()
useFreshHome()
// The only window hands its messages to `pushed`, so one call of the mock stands for one stored
// change.
useBareDesktop({ windows: { all: () => [{ send: pushed }] as never } })
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-10-01T10:00:00') })
})
afterEach(() => {
  vi.useRealTimers()
  // The mock is shared by all tests, so calls left over from one would spoil the counts of the
  // next.
  pushed.mockClear()
})

const MINUTE = 60_000
const HOUR = 60 * MINUTE

test('new to-dos are stored with changing colours, and pages and hooks are told about them', () => {
  const changes = vi.fn()
  const stop = todosChanged.on(changes)
  const hues = ['a', 'b', 'c', 'd', 'e', 'f'].map((text) => {
    // The next colour follows from the to-do with the latest `createdAt`. With equal times the
    // sort would keep the first one in front, and the hues would be 0, 1, 1, 1 and so on.
    vi.advanceTimersByTime(MINUTE)
    return addTodo(text, 'manual').hue
  })
  stop()
  expect(hues).toEqual([0, 1, 2, 3, 4, 0])
  expect([changes, pushed].map(({ mock }) => mock.calls.length)).toEqual([6, 6])
  expect(pushed).toHaveBeenCalledWith('todos:changed')
  const stored = JSON.parse(readData('bot/todos.json'))
  expect(stored.todos.map(({ text }: { text: string }) => text)).toEqual(['a', 'b', 'c', 'd', 'e', 'f'])
})

test('"tomorrow" is another day when it is written again two days later', () => {
  const { id } = addTodo('Call Ann tomorrow', 'manual')
  vi.setSystemTime(new Date('2026-10-03T10:00'))
  // The words are the same, but they now mean 4 October, while the stored to-do is due on 2
  // October. That makes it a second to-do.
  expect(addTodo('Call Ann tomorrow', 'manual')).toMatchObject({ dueDate: '2026-10-04' })
  deleteTodo(id)
  expect(listTodos()).toHaveLength(1)
})

test('adding the same text again returns the open to-do instead of a second one', () => {
  const first = addTodo('  Call Ann  ', { origin: ` ${'x'.repeat(90)} `, quotesOthers: false })
  expect(first).toMatchObject({ text: 'Call Ann', source: 'chat', origin: 'x'.repeat(80) })
  expect(addTodo('call ann', 'manual').id).toBe(first.id)
  // The repeated text was answered with the stored to-do, without writing the file again.
  expect(pushed).toHaveBeenCalledTimes(1)

  setTodoDone(first.id, true)
  expect(addTodo('call ann', 'manual').id).not.toBe(first.id)
  expect(addTodo('y'.repeat(2100), 'manual').text).toHaveLength(2000)
  expect(() => addTodo('  ', 'manual')).toThrow('Empty todo text.')
})

test('a to-do with a given id is added only once', () => {
  const id = '0A1b2c3d-4e5f'
  // An empty action key makes the link incomplete, so the meeting id is dropped along with it.
  const todo = addTodoWithId(id, 'Buy milk', 1_000, 'iPhone', { meetingId: 'm1', actionKey: '' })
  expect(todo).toMatchObject({ id, createdAt: 1_000, source: 'manual', origin: 'iPhone' })
  expect(todo).not.toHaveProperty('meetingId')
  // A known id is looked up before the words are checked, so the new words are ignored.
  expect(addTodoWithId(id, 'Other words')?.text).toBe('Buy milk')
  expect(addTodoWithId('0a1b2c3d', 'Later', -5)?.createdAt).toBe(Date.now())
  // In turn: seven characters instead of at least eight, a letter that isn't hexadecimal, a path,
  // and one character more than the 64 allowed.
  for (const bad of ['0a1b2c3', 'g0000000', '0a1b2c3d/..', 'a'.repeat(65)]) {
    expect(addTodoWithId(bad, 'text')).toBeNull()
  }
  expect(addTodoWithId('00000000', ' ')).toBeNull()
  expect(listTodos()).toHaveLength(2)
})

test('open to-dos are listed first, and done ones are deleted after a day', () => {
  const [old, done, open, later] = ['old', 'done', 'open', 'later'].map((text) => {
    vi.advanceTimersByTime(MINUTE)
    return addTodo(text, 'manual').id
  })
  setTodoDone(old!, true)
  vi.advanceTimersByTime(HOUR)
  setTodoDone(done!, true)
  expect(listTodos().map(({ id }) => id)).toEqual([open, later, done, old])

  // "old" was done at 10:04 and "done" at 11:04. It is now 10:04 on the next day, so "old" is
  // exactly 24 hours past and no longer kept, while "done" has an hour left.
  vi.advanceTimersByTime(23 * HOUR)
  pushed.mockClear()
  expect(listTodos().map(({ id }) => id)).toEqual([open, later, done])
  listTodos()
  // The first listing stored the shortened list. The second found nothing to delete and didn't
  // write.
  expect(pushed).toHaveBeenCalledTimes(1)
  // Reopening clears `doneAt`, and without it a to-do doesn't expire, however old it is.
  setTodoDone(done!, false)
  vi.advanceTimersByTime(48 * HOUR)
  expect(listTodos()).toHaveLength(3)
})

test('a new text changes the due date, unless it names the same day as before', () => {
  const { id, dueDate } = addTodo('明天开会', 'manual')
  expect(dueDate).toBe('2026-10-02')
  setTodoDue(id, '2026-10-05')
  // Both texts say 明天, so the date set by hand stays and only the time is taken from the new
  // words.
  expect(updateTodoText(id, '明天下午3点开会')).toMatchObject({ dueDate: '2026-10-05', dueTime: '15:00' })
  // 周五 is another hint than 明天, so the date set by hand gives way to Friday, 2 October.
  expect(updateTodoText(id, '周五开会')).toMatchObject({ dueDate: '2026-10-02', text: '周五开会' })
  expect(updateTodoText(id, '开会')?.dueDate).toBeUndefined()

  pushed.mockClear()
  expect(updateTodoText(id, ' 开会 ')?.text).toBe('开会')
  expect([updateTodoText(id, ' '), updateTodoText('unknown', 'text')]).toEqual([null, null])
  expect(pushed).not.toHaveBeenCalled()
})

test('a to-do without a due date tells when it was noted, since its words may count from that day', () => {
  const todo = addTodo('Morgen die Steuerunterlagen abgeben', 'manual')
  expect(dueSuffix(todo)).toBe('')
  vi.setSystemTime(Date.now() + 7 * 24 * 60 * 60_000)
  expect(dueSuffix(todo)).toBe(' (noted 2026-10-01)')
})

test('a due date that the user removed is not read from the text again', () => {
  const { id } = addTodo('Call Ann tomorrow at 3pm', 'manual')
  // Only the date is replaced. The time read from "3pm" stays.
  expect(dueSuffix(setTodoDue(id, '2026-10-09')!)).toBe(' (for 2026-10-09 15:00)')
  expect(setTodoDue(id, 'next week')?.dueDate).toBe('2026-10-09')
  expect(dueSuffix(setTodoDue(id, null)!)).toBe('')
  // A missing due date is normally read from the text when a to-do is loaded. The `undated` mark
  // prevents that here, or "tomorrow" would come back.
  expect(dueSuffix(listTodos()[0]!)).toBe('')
  // Removing the date also removed the time, so 15:00 doesn't return with the new date.
  expect(dueSuffix(setTodoDue(id, '2026-10-09')!)).toBe(' (for 2026-10-09)')
  expect(setTodoDue('unknown', null)).toBeNull()
})

test('invalid to-dos in the file are left out, and missing due dates are read from the text', () => {
  const whole = { id: 'a', text: 'Send it on Friday', createdAt: Date.now(), hue: 2, source: 'chat' }
  // The second entry loses its unusable date and time but is kept, and its date is read from
  // "Friday", counted from `createdAt`. The third is left out because its hue is a string.
  writeData('bot/todos.json', {
    todos: [whole, { ...whole, id: 'b', dueDate: 'soon', dueTime: 9 }, { ...whole, hue: '2' }, null, 'text'],
  })
  expect(listTodos().map(({ id, dueDate }) => [id, dueDate])).toEqual([
    ['a', '2026-10-02'],
    ['b', '2026-10-02'],
  ])
})

test('a deleted to-do can be restored exactly, and only once', () => {
  const link = { meetingId: '2026-09-30/09-00-00_sync', actionKey: 'k1' }
  const { id } = addTodoWithId('00000001', 'Call Ann tomorrow at 3pm', 1_000, 'Sync', link)!
  setTodoDue(id, '2026-10-09')
  setTodoDone(id, true)
  addTodo('Buy milk', 'manual')
  const before = listTodos()

  const deleted = deleteTodo(id)
  expect(listTodos()).toHaveLength(1)
  restoreTodo(deleted)
  // The id is in the list again by now, so the second call adds nothing.
  restoreTodo(deleted)
  // Restoring appends the to-do at the end of the file. The listing is still equal because it
  // sorts by state and time.
  expect(listTodos()).toEqual(before)
  expect([deleteTodo('unknown'), before[1]]).toMatchObject([null, { ...link, origin: 'Sync', hue: 0 }])
  for (const other of [null, 'text', { id: 'a', text: 'No colour' }]) restoreTodo(other)
  expect(listTodos()).toHaveLength(2)
})

test('ticking a to-do also ticks its action item, if the meeting still exists', () => {
  const meetingId = '2026-10-01/09-00-00_sync'
  storeMeeting(meetingId)
  addTodoWithId('00000001', 'Send the deck', undefined, 'Sync', { meetingId, actionKey: 'k1' })
  addTodoWithId('00000002', 'Orphan', undefined, 'Gone', { meetingId: 'gone', actionKey: 'k2' })
  const ticks = vi.fn()
  const stop = actionTicked.on(ticks)

  setTodoDone('00000001', true)
  expect(getActionState(meetingId)).toEqual({ k1: true })
  setTodoDone('00000001', false)
  expect(getActionState(meetingId)).toEqual({})
  // Nothing was stored for the meeting "gone". The to-do is ticked before its action item is
  // tried, and the hook is told in any case.
  setTodoDone('00000002', true)
  stop()
  expect(findTodo('orphan')?.doneAt).toBe(Date.now())
  expect(ticks.mock.calls).toEqual([
    [meetingId, 'k1', true],
    [meetingId, 'k1', false],
    ['gone', 'k2', true],
  ])
})

test('a to-do is found by its id or a part of its text, open ones first', () => {
  const done = addTodo('Send the deck to Ann', 'manual')
  setTodoDone(done.id, true)
  const open = addTodo('Print the deck', 'manual')
  // Both texts contain the word, and the open to-do wins over the done one.
  expect(findTodo(' DECK ')?.id).toBe(open.id)
  expect(findTodo('to ann')?.id).toBe(done.id)
  expect(findTodo(done.id)?.id).toBe(done.id)
  expect([findTodo(' '), findTodo('milk')]).toEqual([null, null])
  deleteTodo(open.id)
  expect(findTodo('deck')?.id).toBe(done.id)
})

test('a to-do is never taken for another one with longer words', () => {
  const annabel = addTodo('Call Annabel about the flat', 'manual')
  const [chocolate, milk] = [addTodo('Buy milk chocolate', 'manual'), addTodo('Buy milk', 'manual')]
  addTodo('给王芳打电话', 'manual')
  addTodo('给王芳发合同', 'manual')
  // "Call Ann" must not match "Annabel", and "Buy milk" means the to-do with exactly that text.
  // "buy" and 给王芳 each fit two open to-dos, so neither is chosen.
  const found = ['Call Ann', 'call annabel', 'Buy milk', 'buy', 'milk chocolate', '给王芳', '发合同'].map(
    findTodo,
  )
  expect(found.map((todo) => todo?.text ?? null)).toEqual([
    null,
    annabel.text,
    milk.text,
    null,
    chocolate.text,
    null,
    '给王芳发合同',
  ])
})

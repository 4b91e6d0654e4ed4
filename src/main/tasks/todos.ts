// The user's to-dos, which are shown as sticky notes. The due date is read from the text, unless the user has set
// another one.

import { randomUUID } from 'node:crypto'
import type { Todo } from '../../shared/contract/todos.ts'
import { isDay } from '../../shared/dates/days.ts'
import { type DueReading, dueDate } from '../../shared/dates/due-dates.ts'
import { LONGEST_NOTE } from '../../shared/tasks/longest-note.ts'
import { excerpt } from '../../shared/text.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { theOneCalled } from '../../shared/words/the-one-called.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { createHook } from '../foundation/hook.ts'
import { stateFile } from '../foundation/state-file.ts'
import { pushToAll } from '../windows/push.ts'
import { actionTicked, setActionChecked } from './action-ticks.ts'

const ORIGIN_CHARS = 80
const HUES = 5
const DONE_LIVES_MS = 24 * 60 * 60 * 1000

/** Tells that the stored to-dos have changed. */
export const todosChanged = createHook()

const file = stateFile<{ todos: Todo[] }>(
  () => dataPath('bot', 'todos.json'),
  ({ todos }) => ({ todos: list(todos).flatMap(asTodo) }),
)

const TIME = /^(?:[01]\d|2[0-3]):[0-5]\d$/

function asTodo(stored: unknown): Todo[] {
  const { id, text: words, createdAt, hue, source, dueDate: date, dueTime: time } = record(stored)
  const isTodo =
    typeof id === 'string' &&
    typeof words === 'string' &&
    typeof createdAt === 'number' &&
    typeof hue === 'number' &&
    (source === 'chat' || source === 'manual')
  if (!isTodo) return []

  const todo = { ...(stored as Todo) }
  if (!isDay(text(date))) delete todo.dueDate
  if (!todo.dueDate || !TIME.test(text(time))) delete todo.dueTime
  // Earlier versions stored no due date, so it is read from the text here.
  if (!todo.doneAt && !todo.dueDate && !todo.undated) setDue(todo, dueDate(words, new Date(createdAt)))
  return [todo]
}

function setDue(todo: Todo, due: DueReading | null): void {
  todo.dueDate = due?.date
  todo.dueTime = due?.time
  delete todo.undated
}

/** Returns false when the file is damaged or can't be read, so that to-dos are missing. */
export const todosAreWhole = file.isWhole

/** Returns the to-dos for a page. Throws when the file can't be read, so that the page doesn't show an empty pad. */
export function listWholeTodos(): Todo[] {
  if (!todosAreWhole()) throw new ErrorForUser({ en: "The to-dos can't be read.", zh: '读不出待办。' })
  return listTodos()
}

/** Returns the open to-dos, the oldest first. */
export function listOpenTodos(): Todo[] {
  return listTodos().filter(({ doneAt }) => !doneAt)
}

/** Returns the open to-dos, the oldest first, then those that were done in the last day, the latest first. */
export function listTodos(): Todo[] {
  const { todos } = file.read()
  const kept = todos.filter(({ doneAt }) => !doneAt || Date.now() - doneAt < DONE_LIVES_MS)
  if (kept.length < todos.length) deleteOldOnes(kept)
  return [
    ...kept.filter(({ doneAt }) => !doneAt).sort((a, b) => a.createdAt - b.createdAt),
    ...kept.filter(({ doneAt }) => doneAt).sort((a, b) => b.doneAt! - a.doneAt!),
  ]
}

/** Stores the list without old to-dos. Errors are not thrown, since the caller only wants to read the to-dos. */
function deleteOldOnes(kept: Todo[]): void {
  try {
    save(kept)
  } catch {
    // The error is already logged, and the next call tries again.
  }
}

function save(todos: Todo[]): void {
  file.write({ todos })
  announce()
}

function announce(): void {
  pushToAll('todos:changed')
  todosChanged.emit()
}

/** Who wrote a to-do: the user ("manual"), or the assistant, which says whether it may contain other people's words. */
type Writer = 'manual' | { quotesOthers: boolean; quotesMail?: boolean; origin?: string }

/** Adds a to-do. If there is already an open one with the same text, returns that instead. */
export function addTodo(words: string, by: Writer): Todo {
  const { origin, ...marks } = by === 'manual' ? {} : by
  const { todos } = file.read()
  const wording = cut(words)
  if (!wording) throw new Error('Empty todo text.')
  const same = todos.find((todo) => !todo.doneAt && todo.text.toLowerCase() === wording.toLowerCase())
  const source: Todo['source'] = by === 'manual' ? by : 'chat'
  return (
    same ??
    append(todos, { id: randomUUID(), text: wording, createdAt: Date.now(), source, ...marks }, origin)
  )
}

/** Whether a to-do may contain other people's words. Those from action items do, since they come from a meeting. */
export function todoQuotesOthers({ quotesOthers, source, meetingId }: Todo): boolean {
  return quotesOthers ?? (source === 'chat' || meetingId !== undefined)
}

/** The action item of a meeting from which a to-do is made. */
interface ActionLink {
  meetingId: string
  actionKey: string
  /** When the meeting was, since "tomorrow" in the item means the day after the meeting. */
  saidAt?: number
}

/**
 * Adds a to-do whose id was given elsewhere, unless it already exists. Returns null when the id or the text is invalid.
 */
export function addTodoWithId(
  id: string,
  words: string,
  createdAt?: number,
  origin?: string,
  link?: ActionLink,
): Todo | null {
  const { todos } = file.read()
  const known = todos.find(isCalled(id))
  if (known) return known
  const wording = cut(words)
  if (!wording || !/^[\da-f-]{8,64}$/i.test(id)) return null
  const created = Number.isFinite(createdAt) && createdAt! > 0 ? createdAt! : Date.now()
  const { meetingId, actionKey, saidAt = created } = link ?? {}
  const isLinked = meetingId && actionKey
  return append(
    todos,
    { id, text: wording, createdAt: created, source: 'manual', ...(isLinked && { meetingId, actionKey }) },
    origin,
    saidAt,
  )
}

function append(todos: Todo[], fields: Omit<Todo, 'hue'>, origin = '', writtenAt = fields.createdAt): Todo {
  const from = originOf(origin)
  const todo: Todo = { ...fields, hue: nextHue(todos), ...(from && { origin: from }) }
  setDue(todo, dueDate(todo.text, new Date(writtenAt)))
  save([...todos, todo])
  return todo
}

/** Returns the colour for a new to-do, which differs from that of the latest one. */
function nextHue(todos: Todo[]): number {
  const [latest] = todos.toSorted((a, b) => b.createdAt - a.createdAt)
  return latest ? (latest.hue + 1) % HUES : 0
}

function cut(words: string): string {
  return excerpt(words.trim(), 0, LONGEST_NOTE)
}

/** Returns a function that tells whether a to-do has this id, here or on the phone. */
function isCalled(id: string): (todo: Todo) => boolean {
  return (todo) => todo.id === id || todo.phoneId === id
}

/** When a to-do was last changed, ticked or reopened: 0 if never, and null if there is no such to-do. */
export function todoChangedAt(id: string): number | null {
  const todo = file.read().todos.find(isCalled(id))
  return todo ? (todo.changedAt ?? todo.doneAt ?? 0) : null
}

/** Stores the id that the phone has given the same to-do. The phone uses it until it has received the id from here. */
export function savePhoneId(id: string, phoneId: string): Todo | null {
  return change(id, (todo) => {
    if (isCalled(phoneId)(todo)) return false
    todo.phoneId = phoneId
    return true
  })
}

/**
 * Ticks a to-do or opens it again, and does the same with the action item from which it was made. `at` is when the user did
 * that, if it was earlier, on the phone.
 */
export function setTodoDone(id: string, done: boolean, at = Date.now()): void {
  const { todos } = file.read()
  const todo = todos.find(isCalled(id))
  if (!todo) return
  todo.doneAt = done ? Date.now() : undefined
  todo.changedAt = at
  file.write({ todos })
  tickAction(todo, done, at)
  announce()
}

function tickAction({ meetingId, actionKey }: Todo, done: boolean, at: number): void {
  if (!meetingId || !actionKey) return
  try {
    setActionChecked(meetingId, actionKey, done, at)
  } catch (error) {
    // The meeting may have been deleted. The to-do is done in any case.
    console.warn(`[todos] the action item of ${meetingId} was not ticked:`, error)
  }
  actionTicked.emit(meetingId, actionKey, done)
}

export function updateTodoText(id: string, words: string): Todo | null {
  const wording = cut(words)
  if (!wording) return null
  return change(id, (todo) => {
    if (todo.text === wording) return false
    const before = dueDate(todo.text, new Date(todo.createdAt))
    const after = dueDate(wording)
    // The user may have moved the due date by hand. It stays when the new text names the same day as the old one.
    const isSameDay = todo.dueDate && before && before.hint === after?.hint
    setDue(todo, isSameDay ? { ...after!, date: todo.dueDate! } : after)
    todo.text = wording
    todo.changedAt = Date.now()
    todo.quotesOthers = false
    delete todo.quotesMail
    return true
  })
}

/** Sets another due date. Null removes the date and the time. */
export function setTodoDue(id: string, date: string | null): Todo | null {
  return change(id, (todo) => {
    if (date !== null && !isDay(date)) return false
    todo.changedAt = Date.now()
    if (date === null) {
      setDue(todo, null)
      todo.undated = true
      return true
    }
    todo.dueDate = date
    delete todo.undated
    return true
  })
}

/** Changes a to-do and stores it if `edit` returns true. Returns null when the to-do doesn't exist. */
function change(id: string, edit: (todo: Todo) => boolean): Todo | null {
  const { todos } = file.read()
  const todo = todos.find((other) => other.id === id)
  if (todo && edit(todo)) save(todos)
  return todo ?? null
}

/** Updates the links to action items that were reworded. `keys` has the new key for each old one. */
export function updateTodoKeys(meetingId: string, keys: Map<string, string>): void {
  const { todos } = file.read()
  const moved = todos.filter((todo) => todo.meetingId === meetingId && isMoved(keys, todo.actionKey))
  for (const todo of moved) todo.actionKey = keys.get(todo.actionKey!)
  if (moved.length > 0) save(todos)
}

/** Gives the to-dos that were made in a meeting its new title. */
export function renameTodoOrigin(meetingId: string, _from: string, title: string): void {
  const { todos } = file.read()
  const made = todos.filter((todo) => todo.meetingId === meetingId && todo.origin)
  for (const todo of made) todo.origin = originOf(title)
  if (made.length > 0) save(todos)
}

const originOf = (title: string) => excerpt(title.trim(), 0, ORIGIN_CHARS)

const isMoved = (keys: Map<string, string>, key = '') => (keys.get(key) ?? key) !== key

/** Deletes a to-do and returns it, so that it can be restored. */
export function deleteTodo(id: string): Todo | null {
  const { todos } = file.read()
  const deleted = todos.find(isCalled(id))
  if (deleted) save(todos.filter((todo) => todo !== deleted))
  return deleted ?? null
}

/** Restores a deleted to-do. */
export function restoreTodo(deleted: unknown): void {
  const { todos } = file.read()
  const missing = asTodo(deleted).filter(({ id }) => todos.every((todo) => todo.id !== id))
  if (missing.length > 0) save([...todos, ...missing])
}

/** Finds a to-do by its id, its text or a part of that. Open ones are preferred. Null if it isn't clear which one is meant. */
export function findTodo(idOrText: string): Todo | null {
  const { todos } = file.read()
  const isOpen = ({ doneAt }: Todo) => !doneAt
  return (
    todos.find(({ id }) => id === idOrText) ??
    theOneCalled(idOrText, todos, { nameOf: (todo) => todo.text, isCurrent: isOpen })
  )
}

/** Returns what the assistant adds to the text of a to-do with a due date, such as " (for 2026-10-09 15:00)". */
export function dueSuffix({ dueDate: date, dueTime: time }: Todo): string {
  if (!date) return ''
  return ` (for ${time ? `${date} ${time}` : date})`
}

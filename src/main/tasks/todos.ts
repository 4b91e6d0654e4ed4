// The user's to-dos, which are shown as sticky notes. The due date is read from the text, unless the user has set
// another one.

import { randomUUID } from 'node:crypto'
import type { Todo } from '../../shared/contract/todos.ts'
import { dayOf, isDay } from '../../shared/dates/days.ts'
import { dueDate } from '../../shared/dates/due-dates.ts'
import { LONGEST_NOTE } from '../../shared/tasks/longest-note.ts'
import { todoNow } from '../../shared/tasks/todo-now.ts'
import { excerpt } from '../../shared/text.ts'
import { theOneCalled } from '../../shared/words/the-one-called.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { actionTicked, setActionChecked } from './action-ticks.ts'
import { asTodo, readTodos, setDue, storeTodos, todosAreWhole } from './todo-store.ts'

const ORIGIN_CHARS = 80
const HUES = 5
const DONE_LIVES_MS = 24 * 60 * 60 * 1000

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
  const todos = readTodos()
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
    storeTodos(kept)
  } catch {
    // The error is already logged, and the next call tries again.
  }
}

/** Who wrote a to-do: the user ("manual"), or the assistant, which says whether it may contain other people's words. */
type Writer =
  | 'manual'
  | { quotesOthers: boolean; quotesMail?: boolean; origin?: string; meetingId?: string; actionKey?: string }

/** Adds a to-do. If there is already an open one with the same text, returns that instead, unless its "tomorrow" was another day. */
export function addTodo(words: string, by: Writer): Todo {
  const { origin, ...marks } = by === 'manual' ? {} : by
  const todos = readTodos()
  const wording = cut(words)
  if (!wording) throw new Error('Empty todo text.')
  const day = dueDate(wording)?.date
  const isSame = ({ doneAt, text, dueDate: due }: Todo) =>
    !doneAt && text.toLowerCase() === wording.toLowerCase() && (!day || day === due)
  const same = todos.find(isSame)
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
  const todos = readTodos()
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
  storeTodos([...todos, todo])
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
  const todo = readTodos().find(isCalled(id))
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
  const todos = readTodos()
  const todo = todos.find(isCalled(id))
  if (!todo) return
  todo.doneAt = done ? Date.now() : undefined
  todo.changedAt = at
  storeTodos(todos)
  tickAction(todo, done, at)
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
  const todos = readTodos()
  const todo = todos.find((other) => other.id === id)
  if (todo && edit(todo)) storeTodos(todos)
  return todo ?? null
}

/** Updates the links to action items that were reworded. `keys` has the new key for each old one. */
export function updateTodoKeys(meetingId: string, keys: Map<string, string>): void {
  const todos = readTodos()
  const moved = todos.filter((todo) => todo.meetingId === meetingId && isMoved(keys, todo.actionKey))
  for (const todo of moved) todo.actionKey = keys.get(todo.actionKey!)
  if (moved.length > 0) storeTodos(todos)
}

/** Corrects a name in the to-dos from a meeting. What the user has written stays. */
export function renameInTodos(meetingId: string, rename: (text: string) => string): void {
  const todos = readTodos()
  const texts = todos.map(({ text }) => text)
  const made = todos.filter((todo) => todo.meetingId === meetingId && todoQuotesOthers(todo))
  for (const todo of made) todo.text = cut(rename(todo.text))
  if (todos.some(({ text }, at) => text !== texts[at])) storeTodos(todos)
}

/** Gives the to-dos that were made in a meeting its new title. */
export function renameTodoOrigin(meetingId: string, _from: string, title: string): void {
  const todos = readTodos()
  const made = todos.filter((todo) => todo.meetingId === meetingId && todo.origin)
  for (const todo of made) todo.origin = originOf(title)
  if (made.length > 0) storeTodos(todos)
}

const originOf = (title: string) => excerpt(title.trim(), 0, ORIGIN_CHARS)

const isMoved = (keys: Map<string, string>, key = '') => (keys.get(key) ?? key) !== key

/** Deletes a to-do and returns it, so that it can be restored. */
export function deleteTodo(id: string): Todo | null {
  const todos = readTodos()
  const deleted = todos.find(isCalled(id))
  if (deleted) storeTodos(todos.filter((todo) => todo !== deleted))
  return deleted ?? null
}

/** Restores a deleted to-do. */
export function restoreTodo(deleted: unknown): void {
  const todos = readTodos()
  const missing = asTodo(deleted).filter(({ id }) => todos.every((todo) => todo.id !== id))
  if (missing.length > 0) storeTodos([...todos, ...missing])
}

/** Finds a to-do by its id, its text or a part of that. Open ones are preferred. Null if it isn't clear which one is meant. */
export function findTodo(idOrText: string): Todo | null {
  const todos = readTodos()
  const called = (nameOf: (todo: Todo) => string) =>
    theOneCalled(idOrText, todos, { nameOf, isCurrent: ({ doneAt }) => !doneAt })
  return (
    todos.find(({ id }) => id === idOrText) ?? called(({ text }) => text) ?? called((todo) => todoNow(todo))
  )
}

/**
 * Returns what the assistant adds to the text of a to-do: when it is due, such as " (for 2026-10-09 15:00)", or when it was noted. Only
 * then can "morgen" be understood, from which no due date was read.
 */
export function dueSuffix({ dueDate: date, dueTime: time, createdAt }: Todo): string {
  if (date) return ` (for ${time ? `${date} ${time}` : date})`
  const noted = dayOf(createdAt)
  return noted === dayOf(Date.now()) ? '' : ` (noted ${noted})`
}

// The user's sticky notes. Each is a short text; when it is due is read out of its words, until the user says otherwise.

import { randomUUID } from 'node:crypto'
import { LONGEST_NOTE } from '../../shared/chat/message-limits.ts'
import type { Todo } from '../../shared/contract/tasks.ts'
import { isDay } from '../../shared/dates/days.ts'
import { type DueReading, dueDate } from '../../shared/dates/due-dates.ts'
import { excerpt } from '../../shared/text.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createHook } from '../foundation/hook.ts'
import { stateFile } from '../foundation/state-file.ts'
import { pushToAll } from '../windows/push.ts'
import { actionTicked, setActionChecked } from './action-ticks.ts'

const ORIGIN_CHARS = 80
const HUES = 5
const DONE_LIVES_MS = 24 * 60 * 60 * 1000

/** The to-dos on the disk are no longer what they were. */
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
  // Notes of earlier versions carry no due day, whatever their words say.
  if (!todo.doneAt && !todo.dueDate && !todo.undated) setDue(todo, dueDate(words, new Date(createdAt)))
  return [todo]
}

function setDue(todo: Todo, due: DueReading | null): void {
  todo.dueDate = due?.date
  todo.dueTime = due?.time
  delete todo.undated
}

/** Whether the to-dos that are listed now are really all. */
export const todosAreWhole = file.isWhole

/** For a page, which must not show an empty pad when the to-dos can't be read: it then throws. */
export function listWholeTodos(): Todo[] {
  if (!todosAreWhole()) throw new Error("The to-dos can't be read.")
  return listTodos()
}

/** The open to-dos, oldest first, then what was done in the last day, latest first. */
export function listTodos(): Todo[] {
  const { todos } = file.read()
  const kept = todos.filter(({ doneAt }) => !doneAt || Date.now() - doneAt < DONE_LIVES_MS)
  if (kept.length < todos.length) forget(kept)
  return [
    ...kept.filter(({ doneAt }) => !doneAt).sort((a, b) => a.createdAt - b.createdAt),
    ...kept.filter(({ doneAt }) => doneAt).sort((a, b) => b.doneAt! - a.doneAt!),
  ]
}

/** Whoever only looks at the to-dos has no use for an error about a full disk. */
function forget(kept: Todo[]): void {
  try {
    save(kept)
  } catch {
    // The store has logged it, and the next look tries again.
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

/** Who wrote a to-do: the user with their own hands, or the assistant, who says whether others may have had a word in it. */
type Writer = 'manual' | { quotesOthers: boolean; origin?: string }

/** Adds a to-do; an open one of the same words is answered instead of a second one. */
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

/** Whether others may have had a word in it: an action item comes from what was said in a meeting. */
export function todoQuotesOthers({ quotesOthers, source, meetingId }: Todo): boolean {
  return quotesOthers ?? (source === 'chat' || meetingId !== undefined)
}

/** The meeting's action item that a to-do is made from. */
interface ActionLink {
  meetingId: string
  actionKey: string
  /** The meeting's time: its "tomorrow" is not that of the day on which the user picks the item. */
  saidAt?: number
}

/** Adds a to-do that was named elsewhere, once; null when its id or its text is of no use. */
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
  const from = excerpt(origin.trim(), 0, ORIGIN_CHARS)
  const todo: Todo = { ...fields, hue: nextHue(todos), ...(from && { origin: from }) }
  setDue(todo, dueDate(todo.text, new Date(writtenAt)))
  save([...todos, todo])
  return todo
}

/** Neighbours on the pad differ in colour. */
function nextHue(todos: Todo[]): number {
  const [latest] = todos.toSorted((a, b) => b.createdAt - a.createdAt)
  return latest ? (latest.hue + 1) % HUES : 0
}

function cut(words: string): string {
  return excerpt(words.trim(), 0, LONGEST_NOTE)
}

/** Whether it has this id, here or on the phone. */
function isCalled(id: string): (todo: Todo) => boolean {
  return (todo) => todo.id === id || todo.phoneId === id
}

export function hasTodo(id: string): boolean {
  return file.read().todos.some(isCalled(id))
}

/** The phone has made the same to-do under an id of its own, by which it goes on speaking of it until it knows ours. */
export function savePhoneId(id: string, phoneId: string): Todo | null {
  return change(id, (todo) => {
    if (isCalled(phoneId)(todo)) return false
    todo.phoneId = phoneId
    return true
  })
}

/** Ticks a to-do off or reopens it, and with it the action item that it was made from. */
export function setTodoDone(id: string, done: boolean): void {
  const { todos } = file.read()
  const todo = todos.find(isCalled(id))
  if (!todo) return
  todo.doneAt = done ? Date.now() : undefined
  file.write({ todos })
  tickAction(todo, done)
  announce()
}

function tickAction({ meetingId, actionKey }: Todo, done: boolean): void {
  if (!meetingId || !actionKey) return
  try {
    setActionChecked(meetingId, actionKey, done)
  } catch (error) {
    // The meeting may be deleted; its to-do is done all the same.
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
    // A day that the user moved by hand outlives new words that name the same day as the old ones.
    const isSameDay = todo.dueDate && before && before.hint === after?.hint
    setDue(todo, isSameDay ? { ...after!, date: todo.dueDate! } : after)
    todo.text = wording
    todo.quotesOthers = false
    return true
  })
}

/** Moves a to-do to another day; null takes day and time away. */
export function setTodoDue(id: string, date: string | null): Todo | null {
  return change(id, (todo) => {
    if (date === null) {
      setDue(todo, null)
      todo.undated = true
      return true
    }
    if (!isDay(date)) return false
    todo.dueDate = date
    delete todo.undated
    return true
  })
}

/** `edit` answers whether it changed anything. */
function change(id: string, edit: (todo: Todo) => boolean): Todo | null {
  const { todos } = file.read()
  const todo = todos.find((other) => other.id === id)
  if (todo && edit(todo)) save(todos)
  return todo ?? null
}

/** Gives the to-dos of a meeting's action items the new keys of these. */
export function relinkTodos(meetingId: string, keys: Map<string, string>): void {
  const { todos } = file.read()
  const moved = todos.filter((todo) => todo.meetingId === meetingId && isMoved(keys, todo.actionKey))
  for (const todo of moved) todo.actionKey = keys.get(todo.actionKey!)
  if (moved.length > 0) save(todos)
}

const isMoved = (keys: Map<string, string>, key = '') => (keys.get(key) ?? key) !== key

/** Answers what was deleted, so that it can be restored. */
export function deleteTodo(id: string): Todo | null {
  const { todos } = file.read()
  const deleted = todos.find(isCalled(id))
  if (deleted) save(todos.filter((todo) => todo !== deleted))
  return deleted ?? null
}

/** Puts a deleted to-do back as it was. */
export function restoreTodo(deleted: unknown): void {
  const { todos } = file.read()
  const missing = asTodo(deleted).filter(({ id }) => todos.every((todo) => todo.id !== id))
  if (missing.length > 0) save([...todos, ...missing])
}

/** The to-do that somebody means by its id or by some of its words; an open one first. */
export function findTodo(idOrText: string): Todo | null {
  const sought = idOrText.trim().toLowerCase()
  if (!sought) return null
  const { todos } = file.read()
  const matches = todos.filter((todo) => todo.text.toLowerCase().includes(sought))
  return (
    todos.find(({ id }) => id === idOrText) ?? matches.find(({ doneAt }) => !doneAt) ?? matches[0] ?? null
  )
}

/** What the assistant adds to the text of a to-do that is due. */
export function dueSuffix({ dueDate: date, dueTime: time }: Todo): string {
  if (!date) return ''
  return ` (for ${time ? `${date} ${time}` : date})`
}

// Applies the changes that the user has made to the to-dos on the phone, in the order in which they were made.

import { errMsg } from '../../shared/text.ts'
import { isRecord, list, onlyText, record } from '../../shared/untrusted.ts'
import { givingWay } from '../foundation/give-way.ts'
import { MeetingNotFound } from '../meetings/meeting-folders.ts'
import { addActionTodo, tickActionItem } from '../tasks/action-items.ts'
import { addTodoWithId, deleteTodo, hasTodo, setTodoDone } from '../tasks/todos.ts'

const RETRY_FOR_MS = 7 * 24 * 3_600_000

export interface PhoneChange {
  id: string
  /** When the change was made, in milliseconds since the epoch, by the clock of the phone. */
  at: number
  type: string
  [field: string]: unknown
}

export function changesIn(file: unknown): PhoneChange[] {
  return list(record(file).ops).filter(isChange)
}

function isChange(value: unknown): value is PhoneChange {
  if (!isRecord(value)) return false
  const { id, at, type } = value
  return typeof id === 'string' && typeof at === 'number' && typeof type === 'string'
}

interface Outcome {
  /** The ids of the changes that need no further attempt: they were applied or given up. */
  ids: string[]
  /** How many changes were applied. */
  applied: number
  /** Whether some changes failed now but may work later. */
  isWaiting: boolean
}

/** Applies the changes that are not in `known`. */
export async function applyChanges(changes: PhoneChange[], known: ReadonlySet<string>): Promise<Outcome> {
  const handled = { ids: [] as string[], applied: 0 }
  const seen = new Set(known)
  const waiting = new Set<string>()
  const giveWay = givingWay()
  for (const change of changes.toSorted((one, other) => one.at - other.at)) {
    if (seen.has(change.id)) continue
    seen.add(change.id)
    await giveWay()
    // An earlier change to the same to-do is still waiting. Applied afterwards, it would undo this one.
    if (waiting.has(subjectOf(change))) continue
    try {
      await apply(change)
      handled.applied++
    } catch (error) {
      // `Math.min` keeps a phone whose clock is ahead from extending the time for retries.
      const age = Date.now() - Math.min(change.at, Date.now())
      if (mayWorkLater(error) && age < RETRY_FOR_MS) {
        waiting.add(subjectOf(change))
        continue
      }
      console.warn(`[todosSync] op ${change.type} skipped: ${errMsg(error)}`)
    }
    handled.ids.push(change.id)
  }
  return { ...handled, isWaiting: waiting.size > 0 }
}

/** The to-do or action item that a change is about. */
function subjectOf({ todo_id: todoId, meeting_id: meetingId, key }: PhoneChange): string {
  return String(todoId ?? `${meetingId} ${key}`)
}

class NoSuchTodo extends Error {}

/**
 * Whether a change that failed is worth another attempt. The meeting that it belongs to may still be on its way from
 * the phone. The to-do may be on another computer of the user, which has to fetch the same change. Errors of the disk
 * may also pass: only they have a `cause`.
 */
function mayWorkLater(error: unknown): boolean {
  return (
    error instanceof MeetingNotFound ||
    error instanceof NoSuchTodo ||
    (error instanceof Error && error.cause !== undefined)
  )
}

/** Applies one change. Ignores a type that this version doesn't know. */
async function apply({ type, at, ...fields }: PhoneChange): Promise<void> {
  const meetingId = onlyText(fields.meeting_id)
  const key = onlyText(fields.key)
  const todoId = onlyText(fields.todo_id)
  const text = onlyText(fields.text)
  const done = fields.done === true

  if (type === 'action.check' && meetingId && key) tickActionItem(meetingId, key, done)
  if (!todoId) return
  if ((type === 'todo.done' || type === 'todo.delete') && !hasTodo(todoId))
    throw new NoSuchTodo('No such to-do here')
  if (type === 'todo.done') setTodoDone(todoId, done)
  if (type === 'todo.delete') deleteTodo(todoId)
  if (type !== 'todo.add') return
  if (meetingId && key) await addActionTodo(meetingId, key, { todoId, at, fallback: { text } })
  else if (text) addTodoWithId(todoId, text, at, 'iPhone')
}

// What the user did with the to-dos on the phone, carried out here in the order in which it happened.

import { errMsg } from '../../shared/text.ts'
import { isRecord, list, onlyText, record } from '../../shared/untrusted.ts'
import { givingWay } from '../foundation/give-way.ts'
import { addActionTodo, tickActionItem } from '../tasks/action-items.ts'
import { addTodoWithId, deleteTodo, hasTodo, setTodoDone } from '../tasks/todos.ts'

const TRIED_FOR_MS = 7 * 24 * 3_600_000

export interface PhoneChange {
  id: string
  /** When it was made, by the clock of the phone. */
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

interface Settled {
  /** The changes that are done with for good, whether they were carried out or given up. */
  ids: string[]
  carriedOut: number
  /** Some may work later. */
  isWaiting: boolean
}

export async function carryOut(changes: PhoneChange[], known: ReadonlySet<string>): Promise<Settled> {
  const settled = { ids: [] as string[], carriedOut: 0 }
  const seen = new Set(known)
  const waiting = new Set<string>()
  const giveWay = givingWay()
  for (const change of changes.toSorted((one, other) => one.at - other.at)) {
    if (seen.has(change.id)) continue
    seen.add(change.id)
    await giveWay()
    // Carried out before what waits, it would be undone by it.
    if (waiting.has(subjectOf(change))) continue
    try {
      await apply(change)
      settled.carriedOut++
    } catch (error) {
      // A phone whose clock runs ahead does not stretch the wait.
      const age = Date.now() - Math.min(change.at, Date.now())
      if (mayWorkLater(error) && age < TRIED_FOR_MS) {
        waiting.add(subjectOf(change))
        continue
      }
      console.warn(`[todosSync] op ${change.type} skipped: ${errMsg(error)}`)
    }
    settled.ids.push(change.id)
  }
  return { ...settled, isWaiting: waiting.size > 0 }
}

/** The to-do or action item that a change is about. */
function subjectOf({ todo_id: todoId, meeting_id: meetingId, key }: PhoneChange): string {
  return String(todoId ?? `${meetingId} ${key}`)
}

const NO_SUCH_TODO = 'No such to-do here'

/**
 * A meeting that was held on the phone may arrive later than what was done with its action items, and a to-do may be that of
 * another computer, which has yet to ask. The other errors that pass are those of the disk: only they have a cause.
 */
function mayWorkLater(error: unknown): boolean {
  return (
    ['Meeting not found', NO_SUCH_TODO].some((reason) => errMsg(error).includes(reason)) ||
    (error instanceof Error && error.cause !== undefined)
  )
}

/** Of a kind that this version does not know, a change is nothing to do. */
async function apply({ type, at, ...fields }: PhoneChange): Promise<void> {
  const meetingId = onlyText(fields.meeting_id)
  const key = onlyText(fields.key)
  const todoId = onlyText(fields.todo_id)
  const text = onlyText(fields.text)
  const done = fields.done === true

  if (type === 'action.check' && meetingId && key) tickActionItem(meetingId, key, done)
  if (!todoId) return
  if ((type === 'todo.done' || type === 'todo.delete') && !hasTodo(todoId)) throw new Error(NO_SUCH_TODO)
  if (type === 'todo.done') setTodoDone(todoId, done)
  if (type === 'todo.delete') deleteTodo(todoId)
  if (type !== 'todo.add') return
  if (meetingId && key) await addActionTodo(meetingId, key, { todoId, at, fallback: { text } })
  else if (text) addTodoWithId(todoId, text, at, 'iPhone')
}

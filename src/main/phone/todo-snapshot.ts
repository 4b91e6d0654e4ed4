// The file with the user's to-dos and action items for the phone. The application on the phone reads the names of its
// fields.

import { listActionItems } from '../tasks/action-items.ts'
import { listWholeTodos } from '../tasks/todos.ts'

const MOST_MEETINGS = 40
/** The phone deletes a change from its own list when it finds the id of the change here. */
const MOST_HANDLED = 600

export interface TodosSnapshot {
  v: 1
  generated_at: string
  /** The ids of the phone's changes that this machine has handled. */
  applied: string[]
  actions: {
    meeting_id: string
    meeting_title: string
    started_at: string
    key: string
    text: string
    done: boolean
    legacy: boolean
    todo_id?: string
  }[]
  todos: {
    id: string
    text: string
    created_at: number
    done_at?: number
    due_date?: string
    origin?: string
    meeting_id?: string
    action_key?: string
  }[]
}

/** Throws if some to-dos can't be read now, since the phone would treat missing ones as deleted. */
export async function todosSnapshot(handled: string[]): Promise<TodosSnapshot> {
  const actions = await listActionItems(MOST_MEETINGS)
  return {
    v: 1,
    generated_at: new Date().toISOString(),
    applied: handled.slice(-MOST_HANDLED),
    actions: actions.map((item) => ({
      meeting_id: item.meetingId,
      meeting_title: item.meetingTitle,
      started_at: item.startedAt ?? '',
      key: item.key,
      text: item.text,
      done: item.done,
      legacy: item.legacy,
      ...(item.todoId && { todo_id: item.todoId }),
    })),
    todos: listWholeTodos().map((todo) => ({
      id: todo.id,
      text: todo.text,
      created_at: todo.createdAt,
      ...(todo.doneAt && { done_at: todo.doneAt }),
      ...(todo.dueDate && { due_date: todo.dueDate }),
      ...(todo.origin && { origin: todo.origin }),
      ...(todo.meetingId && todo.actionKey && { meeting_id: todo.meetingId, action_key: todo.actionKey }),
    })),
  }
}

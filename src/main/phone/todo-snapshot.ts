// What the phone shows of the user's to-dos and action items. Its application reads these names.

import { listActionItems } from '../tasks/action-items.ts'
import { listWholeTodos } from '../tasks/todos.ts'

const MEETINGS = 40
/** The phone forgets a change of its own once its id stands here. */
const MOST_SETTLED = 600

export interface TodosSnapshot {
  v: 1
  generated_at: string
  /** The phone's changes that this machine is done with. */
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

/** Throws when something of it can't be read now: the phone takes what is missing for deleted. */
export async function todosSnapshot(settled: string[]): Promise<TodosSnapshot> {
  const actions = await listActionItems(MEETINGS)
  return {
    v: 1,
    generated_at: new Date().toISOString(),
    applied: settled.slice(-MOST_SETTLED),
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

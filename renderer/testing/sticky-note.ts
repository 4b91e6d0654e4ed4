import type { Todo } from '../../src/shared/contract/todos.ts'

/** Returns a to-do that the user has written on the sticky pad. One with a higher number is newer. */
export function stickyNote(id: number, more: Partial<Todo> = {}): Todo {
  return { id: String(id), text: 'Do it', createdAt: id, hue: 0, source: 'manual', ...more }
}

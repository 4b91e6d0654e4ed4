/*
 * Answers a page's requests about to-dos by reading the fields it sent and calling the code that
 * stores them. To-dos added here are marked as "manual".
 */
import type { TodoRequests } from '../../../shared/contract/todos.ts'
import { flag, record, text } from '../../../shared/untrusted.ts'
import { remindOfTodo } from '../../tasks/reminder-from-todo.ts'
import {
  addTodo,
  deleteTodo,
  listWholeTodos,
  restoreTodo,
  setTodoDone,
  setTodoDue,
  updateTodoText,
} from '../../tasks/todos.ts'
import type { HandlersOf } from './handlers.ts'

export const todoHandlers: HandlersOf<TodoRequests> = {
  'todos:list': listWholeTodos,
  'todos:add': (words) => addTodo(text(words), 'manual'),
  'todos:setDone': (input) => setTodoDone(text(record(input).id), flag(record(input).done)),
  'todos:delete': (id) => deleteTodo(text(id)),
  'todos:restore': restoreTodo,
  'todos:update': (input) => updateTodoText(text(record(input).id), text(record(input).text)),
  'todos:setDue': (input) => {
    const { id, date } = record(input)
    // Null means "no due date" and must arrive as null, so it is kept away from `text`. Any other
    // value is read as text.
    return setTodoDue(text(id), date === null ? null : text(date))
  },
  'todos:remind': (id) => remindOfTodo(text(id)),
}

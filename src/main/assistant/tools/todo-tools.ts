// The tools for the user's to-dos, which are shown as sticky notes on the Home screen.

import type { Todo } from '../../../shared/contract/todos.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { todoNow } from '../../../shared/tasks/todo-now.ts'
import { flag, text, trimmed } from '../../../shared/untrusted.ts'
import { theOneCalled } from '../../../shared/words/the-one-called.ts'
import { isSameMatterAs, saysJust } from '../../followups/same-matter.ts'
import { lineFromMeeting } from '../../meetings/summary/keep-marks.ts'
import { tickActionItem } from '../../tasks/action-items.ts'
import {
  addTodo,
  deleteTodo,
  dueSuffix,
  findTodo,
  listWholeTodos,
  setTodoDone,
  todoQuotesOthers,
} from '../../tasks/todos.ts'
import { type Args, did, didNot, objectWith, type Tool } from '../tool.ts'
import { markStored, marksOfText, seesOthers } from '../trust/others-words.ts'
import { isTyped } from '../trust/own-words.ts'
import type { Turn } from '../turn.ts'
import { openActions, openElsewhere, remindersLike } from './close-matter.ts'

export const addTodoTool: Tool = {
  name: 'add_todo',
  description:
    'Pin a to-do without a clock time onto the sticky-note pad on the Home screen, when the user mentions something they intend or need to do ("I need to update my résumé", "I should email the landlord"). A day with no clock time ("周五交报告", "tomorrow: call the bank") belongs here too: the pad reads the date out of the words, so keep the user\'s wording. When a clock time is named ("明天下午3点开会", "call Ann at 4 pm"), use schedule_task (kind once) or the user\'s calendar instead, never both.',
  parameters: objectWith(['text'], {
    text: {
      type: 'string',
      description: 'The to-do, short and imperative, in the user\'s language, e.g. "Update résumé"',
    },
  }),
  status: { en: 'Pinning a sticky note…', zh: '正在贴便签…' },
  writes: true,
  onCard: ({ args }) => ({ title: [{ en: 'Add a to-do', zh: '加一条待办' }, text(args.text)] }),
  reaches: 'nobody',
  // It stands on the Home screen among what the user has written.
  adds: ({ text: words }, turn) => !seesOthers(trimmed(words), turn) || isTyped(trimmed(words), turn),
  mayBePrepared: true,
  run(args, turn) {
    const words = stripAnchors(trimmed(args.text))
    const todo = addTodo(words, marksOfText(words, turn))
    return did(`Pinned to the Home pad: "${todo.text}"${dueSuffix(todo)} (id: ${todo.id})`)
  },
}

/** The model reads what these to-dos say. One from a meeting says no more than its minutes. */
function markTodos(todos: readonly Todo[], turn: Turn): void {
  const marksOf = ({ meetingId, ...todo }: Todo) => ({
    ...todo,
    quotesOthers: todoQuotesOthers(todo),
    afterMinutes: !!meetingId,
  })
  markStored(turn, todos.map(marksOf))
}

const NO_SUCH_TODO =
  'Nothing open matches that, or more than one thing does: give more of its words, as they stand under "Open commitments" or in read_meeting, or the id from list_todos. If the user may mean one of several, ask which.'

interface OpenThing {
  name: string
  close(turn: Turn): void
}

/** The open thing that these words mean: a to-do or an action item. Only a to-do can be removed. */
async function findOpen({ todo: given, remove }: Args): Promise<OpenThing | null> {
  const [words, isRemoved] = [trimmed(given), flag(remove)]
  const todo = findTodo(words)
  const ofTodo = todo && {
    name: todoNow(todo),
    close(turn: Turn) {
      markTodos([todo], turn)
      if (isRemoved) deleteTodo(todo.id)
      else setTodoDone(todo.id, true)
    },
  }
  if (isRemoved || (ofTodo && !todo.doneAt)) return ofTodo
  const action = theOneCalled(words, await openActions(), {
    nameOf: ({ text }) => text,
    isAlike: isSameMatterAs(words),
  })
  if (!action) return ofTodo
  return { name: action.text, close: () => tickActionItem(action.meetingId, action.key, true) }
}

/** Whether a to-do says no more than this, or has it as its id. "Milk" also finds "Ask whether Mia may drink milk". */
function isWholeTodo(words: string): boolean {
  const todo = findTodo(words)
  return todo !== null && [todo.id, todo.text, todoNow(todo)].some(saysJust(words))
}

export const completeTodo: Tool = {
  name: 'complete_todo',
  description:
    'Tick off what the user says they have done: a to-do on the pad, or an action item of a meeting. A reminder of it stays set until you cancel it: the answer names those that may be meant, also if nothing else is open.',
  parameters: objectWith(['todo'], {
    todo: { type: 'string', description: 'The id of the to-do, or the matter in its own words' },
    remove: {
      type: 'boolean',
      description: 'true deletes a to-do that is no longer wanted, by its id or its whole text',
    },
  }),
  status: { en: 'Updating the pad…', zh: '正在更新便签…' },
  writes: true,
  onCard({ args: { todo, remove } }) {
    const label =
      remove === true
        ? { en: 'Remove this to-do', zh: '删掉这条待办' }
        : { en: 'Tick off this to-do', zh: '把这条待办标为完成' }
    return { title: [label, findTodo(text(todo))?.text ?? text(todo)] }
  },
  reaches: 'nobody',
  changes: async (args) => (await findOpen(args))?.name ?? '',
  effect: (args) => (flag(args.remove) ? 'removes' : 'closes'),
  markCard: ({ todo }, turn) => markTodos([findTodo(trimmed(todo)) ?? []].flat(), turn),
  async run(args, turn) {
    const [open, words, isRemoved] = [await findOpen(args), trimmed(args.todo), flag(args.remove)]
    // On a card, the user has read which one goes.
    const isClear = !isRemoved || turn.copyOf || isWholeTodo(words)
    if (!open || !isClear) return didNot(NO_SUCH_TODO + remindersLike([words]))
    open.close(turn)
    const reminders = remindersLike([open.name])
    if (isRemoved) return did(`Removed "${open.name}" from the pad.${reminders}`)
    return did(`Ticked off "${open.name}" ✓${await openElsewhere(open.name, turn)}${reminders}`)
  },
}

export const listTodosTool: Tool = {
  name: 'list_todos',
  description: "List the sticky-note to-dos on the user's Home pad.",
  parameters: objectWith([], {}),
  status: { en: 'Reading the pad…', zh: '正在看便签墙…' },
  writes: false,
  run(_, turn) {
    const todos = listWholeTodos()
    markTodos(todos, turn)
    const lines = todos.map(
      (todo) =>
        `- ${todo.doneAt ? '✓ ' : ''}${lineFromMeeting(todo.meetingId, todo.text, todoNow(todo))}${dueSuffix(todo)} (id: ${todo.id})`,
    )
    return did(lines.join('\n') || 'The pad is empty — no sticky notes.')
  },
}

// Makes an open loop of each to-do with a date, and keeps the two in line with each other.

import type { Todo } from '../../shared/contract/todos.ts'
import { clip, excerpt, inOneLine } from '../../shared/text.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { todosAreWhole } from '../tasks/todo-store.ts'
import { listTodos } from '../tasks/todos.ts'
import { closeLoop, isUnsettled, reopenLoop } from './close-loop.ts'
import { changeLedger } from './ledger.ts'
import { type FollowUpLoop, LONGEST_WHAT, type LoopCandidate, SHORTEST_WHAT } from './loop.ts'
import { mergeLoops } from './merge-loops.ts'
import { followUpMode } from './mode.ts'
import { saysJust } from './same-matter.ts'

const ORIGIN_CHARS = 50
/** Changes are collected for this long, since a phone that reconnects can send many at once. */
const SETTLE_MS = 1000
/** The user has spoken of a matter in the message that removes its to-do. */
const JUST_SAID_MS = 10 * 60_000

// Reasons that are stored with a loop. Only loops that were closed for one of them are opened again with their to-do.
const TICKED = 'ticked off on the Home pad'
const REMOVED = 'the to-do was removed'

let planned: NodeJS.Timeout | undefined

/** Updates the loops shortly after the to-dos have changed, once for many changes in a row. */
export function syncLoopsWithTodosSoon(): void {
  clearTimeout(planned)
  planned = setTimeout(() => {
    tryOrLog('[followUps] the to-dos will be looked at again', syncLoopsWithTodos)
  }, SETTLE_MS)
  planned.unref()
}

/** Updates the loops that are linked to to-dos, and adds loops for other to-dos that have a date. */
export function syncLoopsWithTodos(): void {
  if (followUpMode() === 'off') return
  const todos = listTodos()
  // The list is incomplete when the file can't be read. Missing to-dos would then look as if they were deleted.
  if (!todosAreWhole()) return
  changeLedger(({ loops }) => {
    const linked = loops.filter(({ links }) => links?.todoId)
    for (const loop of linked) {
      const todo = todos.find(({ id }) => id === loop.links!.todoId)
      if (isUnsettled(loop)) updateFromTodo(loop, todo)
      else if (todo && !todo.doneAt && isClosedByTodo(loop)) reopenLoop(loop)
    }
    const known = new Set(linked.map(({ links }) => links!.todoId))
    const unknown = todos.filter(({ id, doneAt }) => !doneAt && !known.has(id))
    // A loop takes over the to-do's date and is closed with it, so the two must not be only alike.
    mergeLoops(loops, unknown.flatMap(candidate), Date.now(), { isSameAs: saysJust })
  })
}

const isClosedByTodo = ({ closedWhy }: FollowUpLoop) => closedWhy === TICKED || closedWhy === REMOVED

function updateFromTodo(loop: FollowUpLoop, todo: Todo | undefined): void {
  // "Take it off my list, just keep an eye on it"
  const isJustSaid = loop.evidence.some(
    ({ key, at }) => key.startsWith('chat:') && at > Date.now() - JUST_SAID_MS,
  )
  if (!todo && isJustSaid) delete loop.links?.todoId
  else if (!todo) closeLoop(loop, 'dropped', REMOVED)
  else if (todo.doneAt) closeLoop(loop, 'done', TICKED)
  // A loop that was found elsewhere first, such as in a meeting, keeps its own text and date.
  else if (loop.evidence[0]?.key === evidenceKey(todo)) copyTextAndDate(loop, todo)
}

function copyTextAndDate(loop: FollowUpLoop, todo: Todo): void {
  const { what, due, dueTime } = loop
  const present = { what: whatOf(todo), ...dueOf(todo) }
  if (present.what === what && present.due === due && present.dueTime === dueTime) return
  Object.assign(loop, present, { updatedAt: Date.now() })
}

const evidenceKey = ({ id }: Todo) => `todo:${id}`
const whatOf = ({ text }: Todo) => excerpt(inOneLine(text), 0, LONGEST_WHAT)

function dueOf({ dueDate, dueTime }: Todo): Pick<FollowUpLoop, 'due' | 'dueTime' | 'dueSource'> {
  return { due: dueDate, dueTime, dueSource: dueDate ? 'stated' : undefined }
}

function candidate(todo: Todo): LoopCandidate[] {
  const { id, origin, createdAt, meetingId, actionKey } = todo
  const what = whatOf(todo)
  const due = dueOf(todo)
  if (!due.due || what.length < SHORTEST_WHAT) return []
  const label = origin ? `your to-do from "${clip(origin, ORIGIN_CHARS)}"` : 'your to-do list'
  return [
    {
      what,
      kind: 'mine',
      who: [],
      ...due,
      origin: 'explicit',
      stakes: 2,
      confidence: 1,
      isHearsay: todo.quotesMail === true,
      evidence: { key: evidenceKey(todo), label, at: createdAt },
      // With the action item, the to-do is recognised even if the loop was already found in the meeting in other words.
      links: { todoId: id, ...(meetingId && actionKey && { meetingId, actionKey }) },
    },
  ]
}

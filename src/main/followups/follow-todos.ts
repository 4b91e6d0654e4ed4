// A to-do with a date is an open loop too: the two are kept the same.

import type { Todo } from '../../shared/contract/tasks.ts'
import { clip, errMsg, excerpt, inOneLine } from '../../shared/text.ts'
import { listTodos, todosAreWhole } from '../tasks/todos.ts'
import { closeLoop, isUnsettled, reopenLoop } from './close-loop.ts'
import { changeLedger } from './ledger.ts'
import { type FollowUpLoop, LONGEST_WHAT, type LoopCandidate, SHORTEST_WHAT } from './loop.ts'
import { mergeMined } from './merge-loops.ts'
import { followUpMode } from './mode.ts'

const ORIGIN_CHARS = 50
/** A phone that comes back tells of many ticks at once. */
const SETTLE_MS = 1000

// These stand in the ledger, and tell which loops come back with their to-do.
const TICKED = 'ticked off on the Home pad'
const REMOVED = 'the to-do was removed'

let planned: NodeJS.Timeout | undefined

/** The to-dos have changed and may go on changing: the loops follow once for all of it. */
export function syncTodosSoon(): void {
  clearTimeout(planned)
  planned = setTimeout(() => {
    try {
      syncTodos()
    } catch (error) {
      console.warn(`[followUps] the to-dos will be looked at again: ${errMsg(error)}`)
    }
  }, SETTLE_MS)
  planned.unref()
}

/** Has the loops follow their to-dos, and makes loops of the to-dos that have got a date. */
export function syncTodos(): void {
  if (followUpMode() === 'off') return
  const todos = listTodos()
  // What can't be read now was not removed.
  if (!todosAreWhole()) return
  changeLedger(({ loops }) => {
    const linked = loops.filter(({ links }) => links?.todoId)
    for (const loop of linked) {
      const todo = todos.find(({ id }) => id === loop.links!.todoId)
      if (isUnsettled(loop)) followTodo(loop, todo)
      else if (todo && !todo.doneAt && isClosedByTodo(loop)) reopenLoop(loop)
    }
    const known = new Set(linked.map(({ links }) => links!.todoId))
    const unknown = todos.filter(({ id, doneAt }) => !doneAt && !known.has(id))
    mergeMined(loops, unknown.flatMap(candidate), Date.now())
  })
}

const isClosedByTodo = ({ closedWhy }: FollowUpLoop) => closedWhy === TICKED || closedWhy === REMOVED

function followTodo(loop: FollowUpLoop, todo: Todo | undefined): void {
  if (!todo) closeLoop(loop, 'dropped', REMOVED)
  else if (todo.doneAt) closeLoop(loop, 'done', TICKED)
  // A loop that came from elsewhere has words and a date of its own.
  else if (loop.evidence[0]?.key === evidenceKey(todo)) takeOver(loop, todo)
}

function takeOver(loop: FollowUpLoop, todo: Todo): void {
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
      evidence: { key: evidenceKey(todo), label, at: createdAt },
      // The minutes may have opened this very loop, in other words.
      links: { todoId: id, ...(meetingId && actionKey && { meetingId, actionKey }) },
    },
  ]
}

// The assistant does one thing at a time. Whose turn it is and who comes next is decided here alone: first the user's
// messages, then tasks, then the work that waits in the queue.

import type { BotMessage, RunningTurn } from '../../shared/contract/chat.ts'
import { clip, errMsg, inOneLine } from '../../shared/text.ts'
import { createHook } from '../foundation/hook.ts'
import { lastingWork, markProgress } from '../foundation/lasting-work.ts'
import { isAccountLeaving, mayBeginUnasked } from '../foundation/running-work.ts'
import { pushToAll } from '../windows/push.ts'

const LABEL_CHARS = 40

/** A turn has ended, and neither a message nor a task waits for the next one. */
export const assistantFree = createHook()

export interface SlotTurn {
  readonly signal: AbortSignal
  /** Tells the user what the assistant is doing; nothing while it only thinks. */
  setStatus(status: string): void
}

type Running = Omit<RunningTurn, 'waiting'> & { abort: AbortController; isUnasked: boolean }

let running: Running | null = null
let messages: BotMessage[] = []
let answer: (messages: BotMessage[]) => void = () => {}
const tasks = new Set<() => void>()

export function isTurnTaken(): boolean {
  return running !== null
}

/** What the user is shown as the assistant's work. */
export function runningTurn(): RunningTurn | null {
  if (!running) return null
  const waiting = messages.map(({ ts }) => ts)
  const { label, startedAt, status, isUnasked } = running
  if (!isUnasked) return { label, startedAt, status, waiting }
  // An unasked turn ends as soon as a message comes, which therefore doesn't count as one that waits.
  return waiting.length > 0 ? { label: '', startedAt: waiting.at(-1)!, status: '', waiting: [] } : null
}

/**
 * Does some work as the assistant's one turn. Returns "busy", and has not begun it, while another turn runs. Work that was
 * cancelled is expected to end by its signal.
 */
export function takeTurn<Result>(label: string, work: Work<Result>): Promise<Result | 'busy'> {
  endUnaskedTurn()
  return occupy({ label: clip(inOneLine(label), LABEL_CHARS), isUnasked: false }, work)
}

/**
 * Does what the assistant has begun by itself, as its one turn. The user sees nothing of it, so it is cancelled as soon as
 * they write, or want anything else done.
 *
 * @awaited
 */
export async function takeUnaskedTurn<Result>(work: Work<Result>): Promise<Result | 'busy'> {
  return mayBeginUnasked() ? occupy({ label: '', isUnasked: true }, work) : 'busy'
}

type Work<Result> = (turn: SlotTurn) => Promise<Result>

async function occupy<Result>(
  kind: Pick<Running, 'label' | 'isUnasked'>,
  work: Work<Result>,
): Promise<Result | 'busy'> {
  // Nothing is awaited before the turn is taken: two would otherwise find it free.
  if (running || isAccountLeaving()) return 'busy'
  const abort = new AbortController()
  const turn: Running = { ...kind, startedAt: Date.now(), status: '', abort }
  running = turn
  const setStatus = (status: string) => {
    // What a cancelled turn has left behind may still speak when the next one runs.
    if (running !== turn || turn.status === status) return
    markProgress()
    turn.status = status
    tellPages()
  }
  try {
    tellPages()
    return await lastingWork('answer', () => work({ signal: abort.signal, setStatus }))
  } finally {
    running = null
    passOn()
  }
}

function endUnaskedTurn(): void {
  if (running?.isUnasked) cancelTurn(new Error('The assistant is wanted for something else.'))
}

/** Ends the turn that runs. Who waits for its end comes next. */
export function cancelTurn(reason = new Error('Cancelled.')): void {
  running?.abort.abort(reason)
}

const CLEARED = new Error('The conversation was cleared.')

/** What a clear has emptied gets no answer any more. */
export function dropTurns(): void {
  messages = []
  cancelTurn(CLEARED)
  tellPages()
}

export function wasDropped({ reason }: AbortSignal): boolean {
  return reason === CLEARED
}

/** A message waits for the assistant. Once no turn runs, `answerAll` gets all that wait by then. */
export function answerWhenFree(message: BotMessage, answerAll: (messages: BotMessage[]) => void): void {
  messages.push(message)
  answer = answerAll
  endUnaskedTurn()
  if (running) tellPages()
  else passOn()
}

/** Has a task begin once neither a turn runs nor a message waits; who has waited longest comes first. */
export function beginWhenFree(begin: () => void): void {
  tasks.add(begin)
  if (!running) passOn()
}

/** Whoever waits comes next, as soon as it is clear for which account. */
export function passOn(): void {
  while (!running && !isAccountLeaving()) {
    const begin = next()
    if (!begin) {
      tellPages()
      assistantFree.emit()
      return
    }
    try {
      begin()
    } catch (error) {
      console.error(`[turns] what waited could not begin: ${errMsg(error)}`)
    }
  }
}

/** Takes who comes next out of the line. It may have changed its mind: then the one after it comes. */
function next(): (() => void) | undefined {
  if (messages.length > 0) {
    const waiting = messages
    messages = []
    return () => answer(waiting)
  }
  const [begin] = tasks
  if (begin) tasks.delete(begin)
  return begin
}

function tellPages(): void {
  pushToAll('bot:status', runningTurn())
}

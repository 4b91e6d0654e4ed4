// The assistant does one thing at a time, which is called its turn. This module alone decides what comes next: first the
// user's messages, then scheduled tasks, then the work that waits in the queue.

import { endOfOutput } from '../../shared/chat/agent-output.ts'
import type { BotMessage, RunningTurn } from '../../shared/contract/bot-chat.ts'
import { clip, errMsg, inOneLine } from '../../shared/text.ts'
import { conversation } from '../chat/conversation.ts'
import { createHook } from '../foundation/hook.ts'
import { isAccountLeaving, lastingWork, markProgress, mayBeginUnasked } from '../foundation/running-work.ts'
import { pushToAll } from '../windows/push.ts'

const LABEL_CHARS = 40
/** An agent may write thousands of pieces in a second, and every window is told. */
const OUTPUT_MS = 100

/** Emitted when a turn has ended and neither a message nor a task is waiting. */
export const assistantFree = createHook()

/** Emitted when the user has cleared the conversation. What is kept of its words elsewhere goes, too. */
export const chatCleared = createHook()

export interface SlotTurn {
  /** Aborted when the turn is cancelled. */
  readonly signal: AbortSignal
  /** Shows the user what the assistant is doing, or nothing special for an empty text. */
  setStatus(status: string): void
  /** Shows what a coding agent writes, piece by piece, until there is another status. Without this, nobody sees it. */
  showOutput?(piece: string): void
}

type Running = Omit<RunningTurn, 'waiting'> & { abort: AbortController; isUnasked: boolean }

let running: Running | null = null
/** The user's messages that wait for an answer. */
let messages: BotMessage[] = []
let answer: (messages: BotMessage[]) => void = () => {}
/** The functions that begin the waiting tasks. */
const tasks = new Set<() => void>()

export function isTurnTaken(): boolean {
  return running !== null
}

/** What the pages show about the running turn. */
export function runningTurn(): RunningTurn | null {
  if (!running) return null
  const waiting = messages.map(({ ts }) => ts)
  const { label, startedAt, status, output, isUnasked } = running
  if (!isUnasked) return { label, startedAt, status, output, waiting }
  // An unasked turn ends as soon as a message comes, which therefore doesn't count as one that waits.
  return waiting.length > 0
    ? { label: '', startedAt: waiting.at(-1)!, status: '', output: '', waiting: [] }
    : null
}

/**
 * Runs some work as the assistant's turn. Returns "busy" without beginning it when another turn is running. The work must
 * end when its signal is aborted.
 */
export function takeTurn<Result>(label: string, work: Work<Result>): Promise<Result | 'busy'> {
  endUnaskedTurn()
  return runTurn({ label: clip(inOneLine(label), LABEL_CHARS), isUnasked: false }, work)
}

/**
 * Runs some work as the assistant's turn that nobody has asked for. The user doesn't see it, so it is cancelled as soon
 * as there is a message to answer or other work to do.
 */
export async function takeUnaskedTurn<Result>(work: Work<Result>): Promise<Result | 'busy'> {
  return mayBeginUnasked() ? runTurn({ label: '', isUnasked: true }, work) : 'busy'
}

type Work<Result> = (turn: SlotTurn) => Promise<Result>

async function runTurn<Result>(
  kind: Pick<Running, 'label' | 'isUnasked'>,
  work: Work<Result>,
): Promise<Result | 'busy'> {
  // There must be no `await` before `running` is set: otherwise two callers could both find the turn free.
  if (running || isAccountLeaving()) return 'busy'
  const abort = new AbortController()
  const turn: Running = { ...kind, startedAt: Date.now(), status: '', output: '', abort }
  running = turn
  try {
    tellPages()
    return await lastingWork('answer', () => work({ signal: abort.signal, ...displayOf(turn) }))
  } finally {
    // What was still being done has been recorded since the user has cleared the chat.
    if (wasDropped(abort.signal)) chatCleared.emit()
    running = null
    beginNextTurn()
  }
}

/** Work of a cancelled turn may go on for a moment and show something when the next turn is already running. That is ignored. */
function displayOf(turn: Running): Pick<SlotTurn, 'setStatus' | 'showOutput'> {
  /** What an agent has written since the pages were last told. */
  let untold = ''
  const setStatus = (status: string) => {
    if (running !== turn) return
    untold = ''
    if (turn.status === status && !turn.output) return
    markProgress()
    turn.status = status
    turn.output = ''
    tellPages()
  }
  const tellOutput = () => {
    if (running !== turn || !untold) return
    const chunk = untold
    if (turn.status) setStatus('')
    untold = ''
    turn.output = endOfOutput(turn.output + chunk)
    pushToAll('bot:delta', { chunk })
  }
  const showOutput = (piece: string) => {
    if (!untold) setTimeout(tellOutput, OUTPUT_MS)
    untold = endOfOutput(untold + piece)
  }
  return { setStatus, showOutput }
}

/** Cancels the running turn if nobody has asked for it. */
export function endUnaskedTurn(): void {
  if (running?.isUnasked) cancelTurn(new Error('An unasked turn has to give way.'))
}

/** Cancels the running turn. The next one begins once its work has ended. */
export function cancelTurn(reason = new Error('Cancelled.')): void {
  running?.abort.abort(reason)
}

const CLEARED = new Error('The conversation was cleared.')

/** Empties the conversation. Cancels the running turn and forgets the messages that wait for an answer. */
export async function clearChat(): Promise<void> {
  const chat = await conversation()
  chat.empty()
  messages = []
  cancelTurn(CLEARED)
  tellPages()
  await chat.store()
  chatCleared.emit()
}

/** Whether a turn was cancelled because the conversation was cleared. */
export function wasDropped({ reason }: AbortSignal): boolean {
  return reason === CLEARED
}

/** Queues messages for an answer. Once the assistant is free, `answerAll` gets all messages that wait by then. */
export function answerWhenFree(sent: BotMessage[], answerAll: (messages: BotMessage[]) => void): void {
  messages.push(...sent)
  answer = answerAll
  endUnaskedTurn()
  if (running) tellPages()
  else beginNextTurn()
}

/** Queues a task. It begins when no turn is running, no message is waiting and no other task has waited longer. */
export function beginWhenFree(begin: () => void): void {
  tasks.add(begin)
  endUnaskedTurn()
  if (!running) beginNextTurn()
}

/** Begins what waits next, unless a turn is running or the account is changing. */
export function beginNextTurn(): void {
  while (!running && !isAccountLeaving()) {
    const begin = takeNext()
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

/**
 * Removes and returns the function that begins the next turn. It may find that its task is no longer wanted, and do
 * nothing.
 */
function takeNext(): (() => void) | undefined {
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

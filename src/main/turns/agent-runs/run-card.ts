// Posts the card that shows what an agent is doing, and closes it when the agent has ended.

import { randomUUID } from 'node:crypto'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { conversation } from '../../chat/conversation.ts'
import { assistantRow, postRow } from '../../chat/post-row.ts'
import { addRunStep, cardOf, updateRun } from '../../chat/run-cards.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { legFailure } from './leg-failure.ts'

interface Card {
  agent: AgentId
  /** The task as the user reads it. */
  task: string
  role?: AgentRun['role']
  /** What the assistant says above the card. */
  words?: string
  /** The scheduled task to which the run belongs. */
  scheduleId?: string
  /** Whether the task may repeat the user's mail. */
  quotesMail?: boolean
}

/** Posts a card for a run that begins now. */
export async function postCard(
  turn: AgentTurn,
  { agent, task, role, words = '', scheduleId, quotesMail }: Card,
): Promise<AgentRun> {
  turn.signal.throwIfAborted()
  const { workspace, history } = turn
  const askedAt = history.findLast(({ role: speaker }) => speaker === 'user')?.ts
  const run: AgentRun = {
    id: randomUUID(),
    agent,
    task,
    state: 'running',
    startedAt: Date.now(),
    steps: [],
    ...(role && { role }),
    ...(scheduleId && { scheduleId }),
    ...(askedAt && { askedAt }),
    ...(workspace && { workspace: placeOf(workspace) }),
  }
  await postRow({
    ...assistantRow({ content: words, quotesOthers: false, quotesMail }),
    // A scheduled task begins again by itself if Ombrel ends meanwhile, so nobody has to be told.
    ...(!scheduleId && { interim: true }),
    run,
    // The message is answered by the row that follows once the work is done.
    answers: null,
  })
  return run
}

const placeOf = ({ id, name, folder }: Workspace) => ({ id, name, ...(folder && { folder }) })

/** Does the work of a card. Whatever comes of it, the card then says how it has ended. */
export async function withCard<Result>(
  turn: AgentTurn,
  run: AgentRun,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    const result = await work()
    // An agent can bring an answer and still have failed to do what it wanted.
    const state = (await cardOf(run.id))?.error ? 'failed' : 'done'
    await updateRun(run.id, { state, endedAt: Date.now() })
    return result
  } catch (error) {
    await closeFailed(turn, run.id, error)
    throw error
  }
}

/** Closes the cards of runs that have never begun, since the turn has ended before. */
export async function closeOpenCards(turn: AgentTurn, error: unknown): Promise<void> {
  const { rows } = await conversation()
  for (const { run } of rows) if (run?.state === 'running') await closeFailed(turn, run.id, error)
}

async function closeFailed(turn: AgentTurn, id: string, error: unknown): Promise<void> {
  const endedAt = Date.now()
  if (turn.signal.aborted) return updateRun(id, { state: 'cancelled', endedAt })
  // Another agent may have taken over since the card was posted.
  const card = await cardOf(id)
  if (card)
    await updateRun(id, { state: 'failed', endedAt, error: legFailure(error, card.agent, turn).cardLine })
}

const STEPS_MS = 100
const MOST_WAITING = 40

/**
 * Collects the steps of a run and shows them on its card a few times a second. An agent that has lost its way may take
 * thousands of steps in that time, and every window is told about each change.
 */
export function stepsFor(runId: string): { add(step: string): void; show(): Promise<void> } {
  let steps: string[] = []
  let timer: NodeJS.Timeout | undefined
  async function show(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    const latest = steps
    steps = []
    if (latest.length > 0) await addRunStep(runId, ...latest)
  }
  return {
    add(step) {
      steps = [...steps.slice(-MOST_WAITING), step]
      timer ??= setTimeout(show, STEPS_MS)
    },
    show,
  }
}

// The card in the chat that shows what a coding agent is doing. Windows get each step at once. Steps are stored some
// seconds later, several together, but the end of a run and what happens afterwards are stored right away.

import type { AgentRun } from '../../shared/contract/bot-chat.ts'
import { pushToAll } from '../windows/push.ts'
import { conversation } from './conversation.ts'

const MOST_STEPS = 40

/** Returns the card of a run as it is now. */
export async function cardOf(runId: string): Promise<AgentRun | undefined> {
  const { rows } = await conversation()
  return rows.find(({ run }) => run?.id === runId)?.run
}

export function updateRun(id: string, patch: Partial<AgentRun>): Promise<void> {
  return changeRun(id, () => patch)
}

export function addRunStep(id: string, ...latest: string[]): Promise<void> {
  return changeRun(id, ({ steps }) => ({ steps: [...steps, ...latest].slice(-MOST_STEPS) }))
}

async function changeRun(id: string, change: (run: AgentRun) => Partial<AgentRun>): Promise<void> {
  const chat = await conversation()
  const row = chat.rows.find(({ run }) => run?.id === id)
  if (!row?.run) return
  const patch = change(row.run)
  const run = { ...row.run, ...patch }
  chat.change(row, { run })
  pushToAll('bot:run', { id, patch })
  if (run.state === 'running') chat.storeSoon()
  // When this fails, the card goes with the next write.
  else await chat.store().catch(() => {})
}

export async function removeRun(id: string): Promise<void> {
  const chat = await conversation()
  const row = chat.rows.find(({ run }) => run?.id === id)
  if (!row) return
  chat.remove(row)
  pushToAll('bot:run', { id, patch: null })
  await chat.store().catch(() => {})
}

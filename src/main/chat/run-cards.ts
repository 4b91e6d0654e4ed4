// The card in the chat that shows what a coding agent is doing. Windows get each step at once. Steps are stored some
// seconds later, several together, but the end of a run is stored right away.

import type { AgentRun } from '../../shared/contract/chat.ts'
import { pushToAll } from '../windows/push.ts'
import { conversation } from './conversation.ts'

const MOST_STEPS = 40

/**
 * Changes the card of a run. A change to a run that has ended must include its `state`, so that it is stored at once.
 */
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
  chat.change(row, { run: { ...row.run, ...patch } })
  pushToAll('bot:run', { id, patch })
  if (!patch.state || patch.state === 'running') chat.storeSoon()
  // When this fails, the card goes with the next write.
  else await chat.store().catch(() => {})
}

// The card of an agent's run. Windows see each step at once, and the disk some of them together: its end is stored
// before the turn goes on.

import type { AgentRun } from '../../shared/contract/chat.ts'
import { pushToAll } from '../windows/push.ts'
import { conversation } from './conversation.ts'

const MOST_STEPS = 40

/**
 * Changes a card. Whoever changes one that has ended passes its state along, and it is stored at once.
 * @awaited
 */
export function updateRun(id: string, patch: Partial<AgentRun>): Promise<void> {
  return changeRun(id, () => patch)
}

/** @awaited */
export function addRunStep(id: string, step: string): Promise<void> {
  return changeRun(id, ({ steps }) => ({ steps: [...steps, step].slice(-MOST_STEPS) }))
}

async function changeRun(id: string, change: (run: AgentRun) => Partial<AgentRun>): Promise<void> {
  const chat = await conversation()
  const row = chat.rows.find(({ run }) => run?.id === id)
  if (!row?.run) return
  const patch = change(row.run)
  chat.change(row, { run: { ...row.run, ...patch } })
  pushToAll('bot:run', { id, patch })
  if (!patch.state || patch.state === 'running') chat.storeSoon()
  // The store has logged a failure, and the next write has the card too.
  else await chat.store().catch(() => {})
}

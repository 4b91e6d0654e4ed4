// Hands the meeting to another AI application on this machine.

import type { WiredApp } from '../../../../src/shared/contract/ai-apps.ts'
import { ombrel } from '../../../ombrel.ts'
import { handOffPrompt } from './hand-off-prompt.ts'

/**
 * Copies the prompt and opens an AI application that is connected to Ombrel. If there is none, the main window helps the user to
 * connect one. Returns what to tell the user; null if there is nothing to tell.
 */
export async function handOffToAgent(meetingId: string, title?: string): Promise<string | null> {
  const prompt = handOffPrompt(meetingId, title)
  const agent = pickConnected(await ombrel.agents.list().catch(() => []))
  if (!agent) {
    await ombrel.win.openHandoff({ meetingId, meetingTitle: title || 'this meeting', prompt })
    return null
  }
  const isCopied = await ombrel.clipboard.write(prompt).then(
    () => true,
    () => false,
  )
  await ombrel.assist.openAgent(agent.id).catch(() => {})
  return isCopied
    ? `${agent.name} ready — starter prompt copied.`
    : `${agent.name} opened — couldn't copy the prompt.`
}

function pickConnected(agents: WiredApp[]): WiredApp | undefined {
  const connected = agents.filter((agent) => agent.connected)
  return connected.find((agent) => agent.recommended) ?? connected[0]
}

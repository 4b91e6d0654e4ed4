// Hands the meeting to another AI application on this machine.

import { textIn } from '../../../../src/shared/interface-language.ts'
import { ombrel } from '../../../ombrel.ts'
import { handOver, pickConnected } from '../../../tools/ai-apps/connect-apps.ts'
import { languageNow } from '../../../ui/language.ts'
import { handOffPrompt } from './hand-off-prompt.ts'

/**
 * Copies the prompt and opens an AI application that is connected to Ombrel. If there is none, the main window helps the user to
 * connect one. Returns what to tell the user; null if there is nothing to tell.
 */
export async function handOffToAgent(meetingId: string, title?: string): Promise<string | null> {
  const prompt = handOffPrompt(meetingId, title)
  const agent = pickConnected(await ombrel.agents.list().catch(() => []))
  if (!agent) {
    await ombrel.win.openHandoff({
      meetingId,
      meetingTitle: title || textIn(languageNow(), { en: 'this meeting', zh: '这场会议' }),
      prompt,
    })
    return null
  }
  return (await handOver(agent, prompt)).said
}

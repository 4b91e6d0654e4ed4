import { assistJson } from '../../gateway/models.ts'

const TIMEOUT_MS = 30_000

/** Asks the fast model, since a card is useful only while people are still talking about the matter. */
export function askQuickly(instructions: string, question: string): Promise<Record<string, unknown>> {
  const messages = [
    { role: 'system' as const, content: instructions },
    { role: 'user' as const, content: question },
  ]
  return assistJson(messages, { fast: true, purpose: 'meeting', timeoutMs: TIMEOUT_MS })
}

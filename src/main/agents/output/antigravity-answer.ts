// Reads the answer of Antigravity, which prints a single JSON object.

import { isRecord, list, onlyText, record, trimmed } from '../../../shared/untrusted.ts'
import type { Wanted } from './agent-failure.ts'
import { type AgentResult, embeddedObject } from './agent-output.ts'

/**
 * Turns the printed output into an answer or a reason why there is none. Text in the response
 * decides first, then denied actions, then the status; output without a JSON object is returned
 * whole as the answer.
 */
export function antigravityResult(output: string): AgentResult {
  const envelope = embeddedObject(output)
  if (!envelope) return { text: output }
  const { response, status, denied_actions } = isRecord(envelope.result) ? envelope.result : envelope
  const text = trimmed(response)
  // With the status ERROR, the text is the reason for the failure, so it moves to `error`.
  if (text) return status === 'ERROR' ? { text: '', error: text } : { text }

  const denials = list(denied_actions)
    .map(record)
    .map((denial) => ({ action: onlyText(denial.action) ?? '', name: onlyText(denial.display_name) ?? '' }))
    .filter(({ action, name }) => action || name)
  if (denials.length > 0) {
    const denied = denials.map(({ action, name }) => (name ? `${action}:${name}` : action))
    const wanted = whatWasWanted(denials.map(({ action }) => action))
    return { text, error: `antigravity denied actions: ${denied.join(', ')}`, wanted }
  }
  return status && status !== 'SUCCESS' ? { text, error: `Antigravity reported ${status}.` } : { text }
}

/**
 * One kind stands for all denials, and a command outranks a tool: `['mcp', 'command']` gives
 * 'command'.
 */
function whatWasWanted(actions: string[]): Wanted {
  if (actions.includes('command')) return 'command'
  return actions.includes('mcp') ? 'tool' : 'other'
}

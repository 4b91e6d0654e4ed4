// Reads the events of Codex, one JSON object per line. Codex gets no other output format, since it would repeat its whole task on
// the error output, whose words could then be taken for a message about the sign-in.

import { list, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import { type AgentEvent, type AgentStep, type StepFault, stepDetail } from './agent-output.ts'

/** Returns a function that reads one line after the other. It returns null for a line that tells nothing of interest. */
export function codexEvents(): (line: string) => AgentEvent | null {
  // Codex also says what it is about to do. Only its last message is the answer.
  let lastMessage = ''
  const changes = { made: 0, failed: 0 }

  function completed(item: Record<string, unknown>): AgentEvent | null {
    if (item.type === 'agent_message') {
      lastMessage = trimmed(item.text)
      return { kind: 'text', text: `${lastMessage}\n` }
    }
    const fault = faultOf(item)
    if (item.type === 'file_change') changes[fault ? 'failed' : 'made']++
    const steps = stepsOf(item).map((step) => ({ ...step, detail: stepDetail(step.detail), fault }))
    return steps.length > 0 ? { kind: 'steps', steps } : null
  }

  return (line) => {
    const event = record(parsedJson(line))
    const item = record(event.item)
    switch (event.type) {
      // What has only begun may still be refused.
      case 'item.completed':
        return completed(item)
      case 'turn.completed': {
        const madeNoChange = changes.failed > 0 && changes.made === 0
        return { kind: 'result', result: { text: lastMessage, ...(madeNoChange && { madeNoChange }) } }
      }
      case 'turn.failed': {
        const error = trimmed(record(event.error).message) || 'Codex reported an error.'
        return { kind: 'result', result: { text: '', error } }
      }
      default:
        return null
    }
  }
}

function faultOf({ status, exit_code, aggregated_output }: Record<string, unknown>): StepFault | undefined {
  if (status !== 'failed' && status !== 'declined') return undefined
  if (status === 'declined' || typeof exit_code !== 'number') return 'not run'
  // A search that finds nothing ends like this, too, but has nothing to say.
  return aggregated_output === '' ? undefined : 'failed'
}

/** Names the steps like those of Claude Code, so that `step-labels.ts` describes both. */
function stepsOf(item: Record<string, unknown>): AgentStep[] {
  switch (item.type) {
    case 'command_execution':
      return [{ tool: 'Bash', detail: withoutShell(trimmed(item.command)) }]
    case 'file_change':
      return list(item.changes).map((change) => ({ tool: 'Edit', detail: trimmed(record(change).path) }))
    case 'web_search':
      return [{ tool: 'WebSearch', detail: trimmed(item.query) }]
    case 'mcp_tool_call':
      return [{ tool: `mcp__${trimmed(item.server)}__${trimmed(item.tool)}`, detail: '' }]
    default:
      return []
  }
}

/** Codex starts each command in a shell: /bin/bash -lc 'npm test'. */
function withoutShell(command: string): string {
  const [, script] = /^\S*sh -l?c (.+)$/s.exec(command) ?? []
  return script?.replace(/^(['"])(.*)\1$/s, '$2') ?? command
}

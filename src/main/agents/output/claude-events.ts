// Reads the events of Claude Code, one JSON object per line. Older versions print a single one with their answer.

import { list, number, onlyText, record, texts, trimmed } from '../../../shared/untrusted.ts'
import {
  type AgentEvent,
  type AgentResult,
  type AgentStep,
  embeddedObject,
  type StepFault,
  stepDetail,
} from './agent-output.ts'

const CHANGES = new Set(['Edit', 'MultiEdit', 'Write', 'NotebookEdit'])

/**
 * Returns a function that reads one event of Claude Code after the other. Calls of tools are only reported once they have ended:
 * otherwise the user would read of an edit in a folder that is read-only, and of commands that were refused.
 */
export function claudeEvents(): (line: string) => AgentEvent | null {
  const begun = new Map<string, AgentStep>()
  const changes = { made: 0, failed: 0 }
  return (line) => {
    const event = parseClaudeStreamLine(line)
    if (event?.kind === 'steps') {
      for (const step of event.steps) if (step.id) begun.set(step.id, step)
      return { kind: 'steps', steps: event.steps.filter(({ id }) => !id) }
    }
    if (event?.kind === 'result') {
      const madeNoChange = changes.failed > 0 && changes.made === 0
      return madeNoChange ? { kind: 'result', result: { ...event.result, madeNoChange } } : event
    }
    if (event?.kind !== 'ended') return event
    const steps = event.calls.flatMap(({ id, fault }) => {
      const step = begun.get(id)
      begun.delete(id)
      return step ? [{ ...step, fault }] : []
    })
    for (const { tool, fault } of steps) if (CHANGES.has(tool)) changes[fault ? 'failed' : 'made']++
    return { kind: 'steps', steps }
  }
}

/** Reads an event of Claude Code. Returns null for a line that isn't an event or that tells nothing of interest. */
export function parseClaudeStreamLine(line: string): AgentEvent | null {
  const event = line.trim().startsWith('{') ? embeddedObject(line) : null
  if (!event) return null
  if (event.type === 'rate_limit_event') return quotaEvent(record(event.rate_limit_info))
  if (event.type === 'stream_event') return textEvent(event)
  if (event.type === 'assistant') return stepsEvent(record(event.message))
  if (event.type === 'user') return endedEvent(record(event.message))
  if (event.subtype === 'api_retry') return retryEvent(event)
  // The events of older versions have no type.
  const isUntypedResult =
    typeof event.result === 'string' && ('duration_ms' in event || 'duration_api_ms' in event)
  if (event.type !== 'result' && !isUntypedResult) return null
  return { kind: 'result', result: claudeAnswer(event) }
}

/** Claude Code also prints its thoughts and the inputs of its tools in pieces. */
function textEvent({ event, parent_tool_use_id }: Record<string, unknown>): AgentEvent | null {
  const { content_block, delta } = record(event)
  // The agents that Claude Code starts itself write at the same time.
  if (parent_tool_use_id) return null
  if (record(content_block).type === 'text') return { kind: 'text', text: '\n' }
  const text = onlyText(record(delta).text)
  return text ? { kind: 'text', text } : null
}

function quotaEvent(limit: Record<string, unknown>): AgentEvent | null {
  // There are limits for several periods. One may be reached while requests are still accepted, or paid for.
  if (limit.status !== 'rejected' || limit.isUsingOverage === true) return null
  const fullWindow = Object.values(record(limit.unifiedWindows))
    .map(record)
    .find(({ utilization }) => typeof utilization === 'number' && utilization >= 1)
  const seconds = fullWindow?.resetsAt ?? limit.resetsAt
  return { kind: 'quota', resetsAt: inMs(seconds) }
}

const inMs = (seconds: unknown) => (typeof seconds === 'number' ? seconds * 1000 : null)

/** The first attempts may renew the sign-in. After that, Claude Code goes on trying in vain for three minutes. */
const ATTEMPTS_TO_SIGN_IN = 3

function retryEvent({ error, attempt, usage_limit }: Record<string, unknown>): AgentEvent | null {
  if (usage_limit) return { kind: 'quota', resetsAt: inMs(record(usage_limit).resets_at), isWaiting: true }
  const isRefused = error === 'authentication_failed' && number(attempt) >= ATTEMPTS_TO_SIGN_IN
  return isRefused ? { kind: 'signedOut' } : null
}

function stepsEvent(message: Record<string, unknown>): AgentEvent | null {
  const steps = list(message.content)
    .map(record)
    .filter(({ type, name }) => type === 'tool_use' && typeof name === 'string')
    .map(({ name, input, id }) => ({
      tool: String(name),
      detail: mainInput(record(input)),
      id: onlyText(id),
    }))
  return steps.length > 0 ? { kind: 'steps', steps } : null
}

function endedEvent(message: Record<string, unknown>): AgentEvent | null {
  const calls = list(message.content)
    .map(record)
    .filter(({ type, tool_use_id }) => type === 'tool_result' && typeof tool_use_id === 'string')
    .map((result) => ({ id: String(result.tool_use_id), fault: faultOf(result) }))
  return calls.length > 0 ? { kind: 'ended', calls } : null
}

/** Only a command that was run has an exit code. */
function faultOf({ is_error, content }: Record<string, unknown>): StepFault | undefined {
  if (is_error !== true) return undefined
  return /^Exit code \d/.test(trimmed(content)) ? 'failed' : 'not run'
}

/** The inputs of a tool that say most about a call, the best first. */
const TELLING_INPUTS = ['command', 'file_path', 'path', 'pattern', 'query', 'url', 'prompt', 'description']

function mainInput(input: Record<string, unknown>): string {
  const values = [...TELLING_INPUTS.map((key) => input[key]), ...Object.values(input)]
  return stepDetail(values.map(trimmed).find(Boolean) ?? '')
}

/** Reads the answer of an older version of Claude Code. */
export function claudeResult(output: string): AgentResult {
  const envelope = embeddedObject(output)
  return envelope ? claudeAnswer(envelope) : { text: output }
}

/** The text of an error says what is wrong, such as a usage limit. So it isn't an answer, but the reason why there is none. */
function claudeAnswer(event: Record<string, unknown>): AgentResult {
  const { result, is_error, errors, subtype = 'unknown' } = event
  const text = trimmed(result)
  if (is_error !== true) return { text }
  const reason = text || texts(errors).join('\n') || `Claude Code reported an error (${subtype}).`
  return { text: '', error: reason }
}

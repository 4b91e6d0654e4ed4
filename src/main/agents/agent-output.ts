// Reads the output of Claude Code and Antigravity. Claude Code prints events, one JSON object per line. Antigravity and
// older versions of Claude Code print a single JSON object with their answer.

import { clip } from '../../shared/text.ts'
import { isRecord, list, number, onlyText, parsedJson, record, trimmed } from '../../shared/untrusted.ts'
import type { Wanted } from './agent-failure.ts'

/** One tool call of an agent. */
export interface AgentStep {
  tool: string
  /** The most informative input of the call, such as a command or a path, on one line. */
  detail: string
  /** The name by which the agent reports later what has become of the call. */
  id?: string
}

/** What an agent reports while it works. */
export type AgentEvent =
  | { kind: 'steps'; steps: AgentStep[] }
  /** These calls have succeeded. */
  | { kind: 'succeeded'; ids: string[] }
  /** The usage limit of the account is reached. `resetsAt` is null if the agent doesn't know when it ends. */
  | { kind: 'quota'; resetsAt: number | null }
  /** The sign-in is refused. */
  | { kind: 'signedOut' }
  | { kind: 'result'; result: AgentResult }

export interface AgentResult {
  /** The answer, or an empty text. */
  text: string
  /** Why there is no answer, mostly in the agent's own words. */
  error?: string
  /** What Antigravity had no permission for, if that is why. */
  wanted?: Wanted
  /** The agent wanted to change files, and each of these changes was refused or has failed. */
  madeNoChange?: boolean
}

const DETAIL_MAX = 200
/** The inputs of a tool that say most about a call, the best first. */
const TELLING_INPUTS = ['command', 'file_path', 'path', 'pattern', 'query', 'url', 'prompt', 'description']

/** Reads an event of Claude Code. Returns null for a line that isn't an event or that tells nothing of interest. */
export function parseClaudeStreamLine(line: string): AgentEvent | null {
  const event = line.trim().startsWith('{') ? parsed(line) : null
  if (!event) return null
  if (event.type === 'rate_limit_event') return quotaEvent(record(event.rate_limit_info))
  if (event.type === 'assistant') return stepsEvent(record(event.message))
  if (event.type === 'user') return succeededEvent(record(event.message))
  if (event.subtype === 'api_retry') return retryEvent(event)
  // The events of older versions have no type.
  const isUntypedResult =
    typeof event.result === 'string' && ('duration_ms' in event || 'duration_api_ms' in event)
  if (event.type !== 'result' && !isUntypedResult) return null
  return { kind: 'result', result: claudeAnswer(event) }
}

function quotaEvent(limit: Record<string, unknown>): AgentEvent | null {
  // There are limits for several periods. One may be reached while requests are still accepted.
  if (limit.status !== 'rejected') return null
  const fullWindow = Object.values(record(limit.unifiedWindows))
    .map(record)
    .find(({ utilization }) => typeof utilization === 'number' && utilization >= 1)
  const seconds = fullWindow?.resetsAt ?? limit.resetsAt
  return { kind: 'quota', resetsAt: typeof seconds === 'number' ? seconds * 1000 : null }
}

/** The first attempts may renew the sign-in. After that, Claude Code goes on trying in vain for three minutes. */
const ATTEMPTS_TO_SIGN_IN = 3

function retryEvent({ error, attempt }: Record<string, unknown>): AgentEvent | null {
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

function succeededEvent(message: Record<string, unknown>): AgentEvent | null {
  const ids = list(message.content)
    .map(record)
    .filter(({ type, is_error }) => type === 'tool_result' && is_error !== true)
    .flatMap(({ tool_use_id }) => onlyText(tool_use_id) ?? [])
  return ids.length > 0 ? { kind: 'succeeded', ids } : null
}

function mainInput(input: Record<string, unknown>): string {
  const values = [...TELLING_INPUTS.map((key) => input[key]), ...Object.values(input)]
  return stepDetail(values.map(trimmed).find(Boolean) ?? '')
}

export function stepDetail(text: string): string {
  return clip(text.replace(/\s+/g, ' '), DETAIL_MAX)
}

/** Reads the answer of an older version of Claude Code. */
export function claudeResult(output: string): AgentResult {
  const envelope = embeddedObject(output)
  if (!envelope) return { text: output }
  return claudeAnswer(envelope)
}

/** The text of an error says what is wrong, such as a usage limit. So it is no answer, but the reason why there is none. */
function claudeAnswer({ result, is_error, subtype = 'unknown' }: Record<string, unknown>): AgentResult {
  const text = trimmed(result)
  return is_error === true
    ? { text: '', error: text || `Claude Code reported an error (${subtype}).` }
    : { text }
}

export function antigravityResult(output: string): AgentResult {
  const envelope = embeddedObject(output)
  if (!envelope) return { text: output }
  const { response, status, denied_actions } = isRecord(envelope.result) ? envelope.result : envelope
  const text = trimmed(response)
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

function whatWasWanted(actions: string[]): Wanted {
  if (actions.includes('command')) return 'command'
  return actions.includes('mcp') ? 'tool' : 'other'
}

/** Returns the JSON object at the end of an output. There may be other text before it. */
function embeddedObject(output: string): Record<string, unknown> | null {
  return output.includes('{') ? parsed(output.slice(output.indexOf('{'))) : null
}

function parsed(json: string): Record<string, unknown> | null {
  const value = parsedJson(json)
  return isRecord(value) ? value : null
}

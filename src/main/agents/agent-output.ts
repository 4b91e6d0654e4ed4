// Reads what coding agents print: Claude Code's stream of JSON lines, and the single JSON object in which Antigravity
// and older versions of Claude Code put their answer.

import { clip } from '../../shared/text.ts'
import { isRecord, list, onlyText, parsedJson, record, trimmed } from '../../shared/untrusted.ts'

/** One tool call of an agent. */
export interface AgentStep {
  tool: string
  /** The input that tells most about the call, on one line. */
  detail: string
}

type ClaudeStreamEvent =
  | { kind: 'steps'; steps: AgentStep[] }
  /** The account's limit is used up, until this time when the agent knows it. */
  | { kind: 'quota'; resetsAt: number | null }
  | { kind: 'result'; text: string; isError: boolean; subtype?: string }

export interface AgentResult {
  /** Empty when the agent gave no answer. */
  text: string
  /** Says to the user why there is no answer. */
  error?: string
  /** What Antigravity wanted to do and may not. */
  denied?: string[]
  quotaResetsAt?: number | null
}

const DETAIL_MAX = 200
const TELLING_INPUTS = ['command', 'file_path', 'path', 'pattern', 'query', 'url', 'prompt', 'description']

export function parseClaudeStreamLine(line: string): ClaudeStreamEvent | null {
  const event = line.trim().startsWith('{') ? parsed(line) : null
  if (!event) return null
  if (event.type === 'rate_limit_event') return quotaEvent(record(event.rate_limit_info))
  if (event.type === 'assistant') return stepsEvent(record(event.message))
  // Older versions gave their lines no type.
  const isUntypedResult =
    typeof event.result === 'string' && ('duration_ms' in event || 'duration_api_ms' in event)
  if (event.type !== 'result' && !isUntypedResult) return null
  return {
    kind: 'result',
    text: trimmed(event.result),
    isError: event.is_error === true,
    subtype: onlyText(event.subtype),
  }
}

function quotaEvent(limit: Record<string, unknown>): ClaudeStreamEvent | null {
  // A window can be full while calls still go through on another one.
  if (limit.status !== 'rejected') return null
  const fullWindow = Object.values(record(limit.unifiedWindows))
    .map(record)
    .find(({ utilization }) => typeof utilization === 'number' && utilization >= 1)
  const seconds = fullWindow?.resetsAt ?? limit.resetsAt
  return { kind: 'quota', resetsAt: typeof seconds === 'number' ? seconds * 1000 : null }
}

function stepsEvent(message: Record<string, unknown>): ClaudeStreamEvent | null {
  const steps = list(message.content)
    .map(record)
    .filter(({ type, name }) => type === 'tool_use' && typeof name === 'string')
    .map(({ name, input }) => ({ tool: String(name), detail: brief(record(input)) }))
  return steps.length > 0 ? { kind: 'steps', steps } : null
}

function brief(input: Record<string, unknown>): string {
  const values = [...TELLING_INPUTS.map((key) => input[key]), ...Object.values(input)]
  return clip((values.map(trimmed).find(Boolean) ?? '').replace(/\s+/g, ' '), DETAIL_MAX)
}

/** The answer at the end of a stream; null when the stream has none. */
export function claudeStreamResult(stream: string): AgentResult | null {
  const events = stream.split('\n').map(parseClaudeStreamLine)
  const result = events.findLast((event) => event?.kind === 'result')
  if (!result) return null
  const quota = events.findLast((event) => event?.kind === 'quota')
  return {
    ...claudeAnswer(result.text, result.isError, result.subtype),
    ...(quota && { quotaResetsAt: quota.resetsAt }),
  }
}

export function claudeResult(output: string): AgentResult {
  const envelope = embeddedObject(output)
  if (!envelope) return { text: output }
  return claudeAnswer(trimmed(envelope.result), envelope.is_error === true, onlyText(envelope.subtype))
}

/** An error that comes with words is an answer: callers read in it what the user has to do. */
function claudeAnswer(text: string, isError: boolean, subtype = 'unknown'): AgentResult {
  return isError && !text ? { text, error: `Claude Code reported an error (${subtype}).` } : { text }
}

export function antigravityResult(output: string): AgentResult {
  const envelope = embeddedObject(output)
  if (!envelope) return { text: output }
  const { response, status, denied_actions } = isRecord(envelope.result) ? envelope.result : envelope
  const text = trimmed(response)
  if (text) return { text }

  const denials = list(denied_actions)
    .map(record)
    .map((denial) => ({ action: onlyText(denial.action) ?? '', name: onlyText(denial.display_name) ?? '' }))
    .filter(({ action, name }) => action || name)
  if (denials.length > 0) {
    const wanted = whatWasDenied(denials.map(({ action, name }) => action || name))
    return {
      text,
      error: `Antigravity stopped because the task needed a permission it cannot ask for in the background (${wanted}). Ask for something it can research and answer, or run it in a terminal.`,
      denied: denials.map(({ action, name }) => (name ? `${action}:${name}` : action)),
    }
  }
  return status && status !== 'SUCCESS' ? { text, error: `Antigravity reported ${status}.` } : { text }
}

function whatWasDenied(actions: string[]): string {
  if (actions.includes('command')) return 'running a command'
  if (actions.includes('mcp')) return 'one of the connected tools'
  return actions.join(', ')
}

/** The JSON that an output ends with, whatever stands before it. */
function embeddedObject(output: string): Record<string, unknown> | null {
  return output.includes('{') ? parsed(output.slice(output.indexOf('{'))) : null
}

function parsed(json: string): Record<string, unknown> | null {
  const value = parsedJson(json)
  return isRecord(value) ? value : null
}

// What a call of a skill does, as far as it can be told before it runs. A name that says nothing counts as one that writes.

import { parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import type { ToolCall, Turn } from '../turn.ts'
import {
  googleRunAddsEvent,
  googleRunConfirms,
  googleRunWrites,
  isGoogle,
  isGoogleRun,
  KNOWN_GOOGLE_TOOLS,
  READING_GOOGLE_TOOLS,
  withHelperInPlace,
} from './google-calls.ts'

export interface SkillCall {
  skillId: string
  /** Empty to have the skill's tools listed. */
  tool: string
  /** The arguments for that tool. */
  inner: Record<string, unknown>
}

const COMPOUND_NAME = /^([a-z\d-]+)__(\w+)$/i
const READING_NAME = /^(?:get|list|read|search|find|query|check|past|export|lookup|describe|fetch)(?:_|$)/i

/** These answer with little more than that it is done, and with what they were sent. */
const CONFIRMING_NAME =
  /^(?:send|create|add|append|insert|update|edit|set|write|upload|save|rename|complete|delete|remove|archive|post|start|stop|end)(?:_|$)/i

/** The call of a skill's tool; null when it is one of the assistant's own. */
export function parseSkillCall({ name, args }: ToolCall): SkillCall | null {
  const [, skillId, tool] = COMPOUND_NAME.exec(name) ?? []
  if (skillId && tool) return withHelperInPlace({ skillId, tool, inner: args })
  if (name !== 'call_skill') return null
  const { skill_id, tool_name, arguments: inner } = args
  return withHelperInPlace({
    skillId: trimmed(skill_id),
    tool: trimmed(tool_name),
    inner: record(typeof inner === 'string' ? parsedJson(inner) : inner),
  })
}

/**
 * The call in the one form that everything goes by: models also write "slack__send_message", send arguments as text or take
 * a helper for a tool.
 */
export function inPlainForm(call: ToolCall): ToolCall {
  const skill = parseSkillCall(call)
  if (!skill) return call
  const { skillId, tool, inner } = skill
  return { name: 'call_skill', args: { skill_id: skillId, tool_name: tool, arguments: inner } }
}

export function skillToolWrites(call: SkillCall): boolean {
  if (!call.tool) return false
  if (isGoogleRun(call)) return googleRunWrites(call)
  const isKnownToRead = isGoogle(call) && READING_GOOGLE_TOOLS.includes(call.tool.toLowerCase())
  return !isKnownToRead && !READING_NAME.test(call.tool)
}

/**
 * How near an answer brings words of others, which must not move the assistant to do anything. Whatever comes from outside is
 * a stranger's, unless it is known to hold only the user's own words: anybody can open an issue or share a document.
 */
export function othersWordsIn(call: SkillCall): Turn['othersWords'] {
  // A server describes its own tools.
  if (!call.tool) return 'atHand'
  // Lists of reminders can be shared, and Ombrel puts there what was said in a meeting.
  if (call.skillId.toLowerCase() === 'apple-reminders') return 'atHand'
  if (isGoogle(call) && KNOWN_GOOGLE_TOOLS.includes(call.tool.toLowerCase())) return 'none'
  if (!skillToolWrites(call)) return 'read'
  return (isGoogleRun(call) ? googleRunConfirms(call) : CONFIRMING_NAME.test(call.tool)) ? 'none' : 'read'
}

/** An event without guests, which only the user sees. */
export function addsOwnEvent(call: SkillCall): boolean {
  const { skillId, tool, inner } = call
  const isNewEvent = isGoogle(call)
    ? googleRunAddsEvent(call)
    : `${skillId} ${tool}`.toLowerCase() === 'apple-calendar create_event'
  return isNewEvent && !JSON.stringify(inner).includes('@')
}

/** "create", say, for a call that creates one of the user's reminders; empty for any other call. */
export function reminderDeed({ skillId, tool }: SkillCall): string {
  return skillId.toLowerCase() === 'apple-reminders' ? tool.toLowerCase().replace(/_.*/, '') : ''
}

export function isRecording(call: SkillCall): boolean {
  return isNoteTaker(call, 'start_session') || isNoteTaker(call, 'end_session')
}

/** Whether the skill itself has answered. A plain sentence as an error comes from the local service, which did not reach it. */
export function skillSpoke({ text, isError }: { text: string; isError: boolean }): boolean {
  return !isError || /^\s*[{[]/.test(text)
}

export function isNoteTaker({ skillId, tool }: SkillCall, name: 'start_session' | 'end_session'): boolean {
  return skillId.toLowerCase() === 'note-taker' && tool.toLowerCase() === name
}

// What a call of a skill does, as far as it can be told before it runs. A name that says nothing counts as one that writes.

import { parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import type { ToolCall } from '../turn.ts'
import {
  googleRunAddsEvent,
  googleRunReadsOthers,
  googleRunWrites,
  isGoogle,
  isGoogleRun,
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

/** Where words of others come in without being asked for: mail, messages, invitations, transcripts and shared pages. */
const OPEN_TO_OTHERS =
  /\b(?:\w*mail|outlook|slack|teams|discord|imessage|messages|whatsapp|telegram|wechat|calendar|note-taker|wiki)\b/i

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

/** Whether what the call reads may have been written by others, so that it must not move the assistant to do anything. */
export function skillReadsOthers(call: SkillCall): boolean {
  if (!call.tool || skillToolWrites(call)) return false
  return isGoogle(call) ? isGoogleRun(call) && googleRunReadsOthers(call) : OPEN_TO_OTHERS.test(call.skillId)
}

/** Whether a call that writes changes only what is the user's: reminders, the recording, and events without guests. */
export function staysWithUser(call: SkillCall): boolean {
  const { skillId, tool, inner } = call
  if (skillId.toLowerCase() === 'apple-reminders') return true
  if (isNoteTaker(call, 'start_session') || isNoteTaker(call, 'end_session')) return true
  const isNewEvent = isGoogle(call)
    ? googleRunAddsEvent(call)
    : `${skillId} ${tool}`.toLowerCase() === 'apple-calendar create_event'
  return isNewEvent && !JSON.stringify(inner).includes('@')
}

/** Whether the skill itself has answered. A plain sentence as an error comes from the local service, which did not reach it. */
export function skillSpoke({ text, isError }: { text: string; isError: boolean }): boolean {
  return !isError || /^\s*[{[]/.test(text)
}

export function isNoteTaker({ skillId, tool }: SkillCall, name: 'start_session' | 'end_session'): boolean {
  return skillId.toLowerCase() === 'note-taker' && tool.toLowerCase() === name
}

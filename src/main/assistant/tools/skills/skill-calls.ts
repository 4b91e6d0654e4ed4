// What a call of a skill does, as far as it can be told before it runs. A name that says nothing counts as one that writes.

import { parsedJson, record, text, trimmed } from '../../../../shared/untrusted.ts'
import type { ToolCall, Turn } from '../../turn.ts'
import type { Args } from '../tool.ts'
import type { Deed, SkillCall } from './known-skill.ts'
import { knownSkill } from './known-skills.ts'

const COMPOUND_NAME = /^([a-z\d-]+)__(\w+)$/i
const READING_NAME = /^(?:get|list|read|search|find|query|check|past|export|lookup|describe|fetch)(?:_|$)/i

/** These answer with little more than that it is done, and with what they were sent. */
const CONFIRMING_NAME =
  /^(?:send|create|add|append|insert|update|edit|set|write|upload|save|rename|complete|delete|remove|archive|post|start|stop|end)(?:_|$)/i

/** The call of a skill's tool; null when it is one of the assistant's own. */
export function parseSkillCall({ name, args }: ToolCall): SkillCall | null {
  const [, skillId, tool] = COMPOUND_NAME.exec(name) ?? []
  if (skillId && tool) return asTaken({ skillId, tool, inner: args })
  return name === 'call_skill' ? skillCallOf(args) : null
}

/** What the arguments of the tool "call_skill" say. */
export function skillCallOf({ skill_id, tool_name, arguments: inner }: Args): SkillCall {
  return asTaken({
    skillId: trimmed(skill_id),
    tool: trimmed(tool_name),
    inner: record(typeof inner === 'string' ? parsedJson(inner) : inner),
  })
}

function asTaken(call: SkillCall): SkillCall {
  return knownSkill(call)?.inPlainForm?.(call) ?? call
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

export function deedOf(call: SkillCall): Deed {
  const { tool, inner } = call
  return knownSkill(call)?.deed?.(call) ?? { verb: tool, things: tool, route: [tool], said: inner }
}

/** What runs, in the words of the call: "gws", "gmail", "+send". */
export function routeOf(call: SkillCall): string[] {
  const parts = [call.skillId, ...deedOf(call).route].map((part) => text(part).trim())
  return parts.filter(Boolean)
}

export function skillToolWrites(call: SkillCall): boolean {
  if (!call.tool) return false
  return knownSkill(call)?.writes?.(call) ?? !READING_NAME.test(call.tool)
}

/**
 * How near an answer brings words of others, which must not move the assistant to do anything. Whatever comes from outside is
 * a stranger's, unless it is known to hold only the user's own words: anybody can open an issue or share a document.
 */
export function othersWordsIn(call: SkillCall): Turn['othersWords'] {
  // A server describes its own tools.
  if (!call.tool) return 'atHand'
  const known = knownSkill(call)?.othersWords?.(call)
  return known ?? (skillToolWrites(call) && CONFIRMING_NAME.test(call.tool) ? 'none' : 'read')
}

/** Whether the skill itself has answered. A plain sentence as an error comes from the local service, which did not reach it. */
export function skillSpoke({ text, isError }: { text: string; isError: boolean }): boolean {
  return !isError || /^\s*[{[]/.test(text)
}

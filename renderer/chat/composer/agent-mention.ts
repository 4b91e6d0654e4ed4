// Finds and completes the "@" in a message with which the user hands a task to a coding agent.

import { AGENT_PROFILES, type AgentId } from '../../../src/shared/agent-profiles.ts'
import { lowerCase } from '../../../src/shared/text.ts'

/** Not the "@" of an email address. */
const MENTION = /(?<![a-z0-9_.@-])@([a-z]*)$/i

/** Returns the letters after the "@" right before the caret, or null if there is none. */
export function mentionAt(text: string, caret: number): string | null {
  return MENTION.exec(text.slice(0, caret))?.[1]?.toLowerCase() ?? null
}

/** Whether the letters begin one of the names of the agent. */
export function isNamedBy(id: AgentId, letters: string): boolean {
  const { name, command } = AGENT_PROFILES[id]
  return [id, lowerCase(name).replaceAll(' ', ''), command].some((word) => word.startsWith(letters))
}

/** Puts a mention at the caret, in place of one that the user has begun. Returns the text with the new place of the caret. */
export function withMention(text: string, caret: number, id: AgentId): { text: string; caret: number } {
  const before = text.slice(0, caret).replace(MENTION, '')
  const space = before === text.slice(0, caret) && /\S$/.test(before) ? ' ' : ''
  const head = `${before}${space}@${AGENT_PROFILES[id].mention} `
  return { text: head + text.slice(caret).trimStart(), caret: head.length }
}

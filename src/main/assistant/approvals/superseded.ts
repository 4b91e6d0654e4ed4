// What the user has done in the chat need not be offered any more.

import { errMsg, inOneLine } from '../../../shared/text.ts'
import { dropOutbox } from '../../chat/outbox.ts'
import { parseSkillCall, routeOf } from '../tools/skills/skill-calls.ts'
import type { ToolCall } from '../turn.ts'
import { fingerprint } from './fingerprint.ts'
import { closeProposals, pendingProposals } from './proposals.ts'

/** Takes back what waits for the user's word although a call has just done the same. */
export function supersedeProposals(done: ToolCall): void {
  try {
    // One that was begun closes by itself: it may be this very call.
    const needless = pendingProposals().filter((waiting) => !waiting.startedAt && isSameDeed(done, waiting))
    const ids = needless.map(({ id }) => id)
    closeProposals(ids, 'superseded')
    dropOutbox(({ source, key }) => source === 'approval' && ids.some((id) => key.includes(id)))
  } catch (error) {
    console.error(`[approvals] a needless offer may still be made: ${errMsg(error)}`)
  }
}

const SHORTEST_MATTER = 4
const MATTER = ['text', 'title', 'summary', 'subject', 'todo', 'name']

/** Whether both do the same thing, be it in other words: a reminder of the same matter at another time, say. */
export function isSameDeed(one: ToolCall, other: ToolCall): boolean {
  if (whatRuns(one) !== whatRuns(other)) return false
  if (fingerprint(one) === fingerprint(other)) return true
  // A mail with the same subject to somebody else is another one.
  if (textIn(one.args, ['to']) !== textIn(other.args, ['to'])) return false
  const [shorter, longer] = [one, other]
    .map(({ args }) => textIn(args, MATTER))
    .sort((a, b) => a.length - b.length) as [string, string]
  return shorter.length >= SHORTEST_MATTER && longer.includes(shorter)
}

function whatRuns(call: ToolCall): string {
  const skill = parseSkillCall(call)
  return (skill ? routeOf(skill).join(' ') : call.name).toLowerCase()
}

const DEEPEST = 4

/** The first of these fields that says something, the outer ones before those inside others. */
function textIn(value: unknown, keys: string[], depth = 0): string {
  if (typeof value !== 'object' || value === null || depth > DEEPEST) return ''
  const fields = value as Record<string, unknown>
  const words = keys.map((key) => fields[key]).filter((field) => typeof field === 'string')
  const found = words.map((field) => inOneLine(field).toLowerCase()).find(Boolean)
  if (found) return found
  for (const inner of Object.values(fields)) {
    const text = textIn(inner, keys, depth + 1)
    if (text) return text
  }
  return ''
}

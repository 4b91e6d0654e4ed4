// Where a call goes. The user agrees to a call as it was shown, which doesn't count for a tool server that was changed since, or for
// another account that was connected meanwhile.

import { detailsOfServer } from '../../connections/call-server.ts'
import type { ToolCall } from '../turn.ts'
import { knownSkill } from './known-skills.ts'
import { isServerCall, parseSkillCall } from './skill-calls.ts'

/** Returns the marks of the tool server or the account that a call would go to now. Most calls have none. */
export function destinationOf(call: ToolCall): string[] {
  const skill = parseSkillCall(call)
  if (!skill) return []
  if (isServerCall(skill)) return [detailsOfServer(skill.skillId) ?? '']
  return knownSkill(skill)?.account?.() ?? []
}

/**
 * Whether a call would still go to where it went when these marks were taken. One of them is enough. Without an account, then or now,
 * it can't go to a wrong one.
 */
export function stillGoesTo(marks: string[], call: ToolCall): boolean {
  const now = destinationOf(call)
  return marks.length === 0 || now.length === 0 || marks.some((mark) => now.includes(mark))
}

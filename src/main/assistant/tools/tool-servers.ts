// Calls of the tool servers that the user has added. What such a server says may even be an order for the model.

import { callExternal, serverIdOf } from '../../connections/call-server.ts'
import { readAnswer, withFailure } from '../read-answer.ts'
import type { SkillCall } from '../skills/known-skill.ts'
import { cut, did, didNot, type ToolResult, unsure } from '../tool.ts'
import { recordWords } from '../trust/known-words.ts'
import type { Turn } from '../turn.ts'

const MOST_CHARS = 12_000

export async function runServerCall(call: SkillCall, turn: Turn): Promise<ToolResult> {
  const { skillId, tool, inner } = call
  const answer = withFailure(call, await callExternal(skillId, tool, inner))
  const { from, isUnsure, isError } = answer
  const words = cut(from === 'content' ? readAnswer(call, answer, turn) : answer.text, MOST_CHARS)
  if (from === 'server') {
    turn.serversHeard.add(serverIdOf(skillId))
    recordWords(turn, call, words)
  }
  if (isUnsure) return unsure(words)
  if (!isError) return did(words)
  // Problems that the user can mend end with the place for that.
  const isMendable = from !== 'content' && words.includes('Settings → MCP servers')
  const wayOn = ` END your reply with the line ">>> [connect:${skillId}] Open MCP servers": it leads the user there.`
  return didNot(`Tool error: ${words}${isMendable ? wayOn : ''}`)
}

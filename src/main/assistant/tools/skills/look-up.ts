import { parsedJson, record } from '../../../../shared/untrusted.ts'
import { mcpToolCall } from '../../../service/tool-client.ts'

const PATIENCE_MS = 15_000

/** What a skill tells of the things that a call means by their ids; nothing when it can't be had. */
export async function lookUp(skill: string, tool: string, args: object): Promise<Record<string, unknown>> {
  const sent = { skill_id: skill, tool_name: tool, arguments: args }
  const answer = await mcpToolCall('ombrel__call', sent, PATIENCE_MS).catch(() => null)
  return answer && !answer.isError ? record(parsedJson(answer.text)) : {}
}

import { parsedJson, record } from '../../../shared/untrusted.ts'
import { mcpToolCall } from '../../service/tool-client.ts'

const TIMEOUT_MS = 15_000

/** Asks a skill for details about something, such as an event. Returns an empty record if that fails. */
export async function lookUp(skill: string, tool: string, args: object): Promise<Record<string, unknown>> {
  const sent = { skill_id: skill, tool_name: tool, arguments: args }
  const answer = await mcpToolCall('ombrel__call', sent, TIMEOUT_MS).catch(() => null)
  return answer && !answer.isError ? record(parsedJson(answer.text)) : {}
}

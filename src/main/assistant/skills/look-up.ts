import { parsedJson, record, text } from '../../../shared/untrusted.ts'
import { mcpToolCall } from '../../service/tool-client.ts'

const TIMEOUT_MS = 15_000

/** Asks a skill for details about something, such as an event. Returns an empty record if that fails. */
export async function lookUp(skill: string, tool: string, args: object): Promise<Record<string, unknown>> {
  const sent = { skill_id: skill, tool_name: tool, arguments: args }
  const answer = await mcpToolCall('ombrel__call', sent, TIMEOUT_MS).catch(() => null)
  return answer && !answer.isError ? record(parsedJson(answer.text)) : {}
}

/** The id under which a call names something. Empty if it has several, since nobody knows which of them the skill takes. */
export function idIn(fields: Record<string, unknown>, names: string[]): string {
  const [id = '', another] = new Set(names.map((name) => text(fields[name])).filter(Boolean))
  return another ? '' : id
}

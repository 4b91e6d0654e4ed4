// Whoever shares or deletes a file in Google Drive is to see which one: its id says nothing.

import { parsedJson, record, text } from '../../../shared/untrusted.ts'
import { mcpToolCall } from '../../service/tool-client.ts'
import { isGoogleRun } from '../tools/google-calls.ts'
import { parseSkillCall } from '../tools/skill-calls.ts'
import type { ToolCall } from '../turn.ts'

const PATIENCE_MS = 15_000

/** Empty for a call that is about no file of theirs. */
export function fileMeant(call: ToolCall): string {
  const skill = parseSkillCall(call)
  const isOfDrive = skill && isGoogleRun(skill) && text(skill.inner.service).toLowerCase() === 'drive'
  return isOfDrive ? text(record(skill.inner.params).fileId) : ''
}

/** Its name; null when it can't be found. */
export async function nameOfFile(fileId: string): Promise<string | null> {
  const inner = { service: 'drive', resource: 'files', method: 'get', params: { fileId, fields: 'id,name' } }
  const sent = { skill_id: 'gws', tool_name: 'run', arguments: inner }
  const answer = await mcpToolCall('ombrel__call', sent, PATIENCE_MS).catch(() => null)
  const { id, name } = record(parsedJson(answer?.text ?? ''))
  return text(id) === fileId && text(name) ? text(name) : null
}

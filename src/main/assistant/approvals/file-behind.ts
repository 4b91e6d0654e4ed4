// Whoever shares or deletes a file in Google Drive is to see which one: its id says nothing.

import { record, text } from '../../../shared/untrusted.ts'
import { isGoogleRun } from '../tools/google-calls.ts'
import { parseSkillCall } from '../tools/skill-calls.ts'
import type { ToolCall } from '../turn.ts'
import { lookUp } from './look-up.ts'

/** Empty for a call that is about no file of theirs. */
export function fileMeant(call: ToolCall): string {
  const skill = parseSkillCall(call)
  const isOfDrive = skill && isGoogleRun(skill) && text(skill.inner.service).toLowerCase() === 'drive'
  return isOfDrive ? text(record(skill.inner.params).fileId) : ''
}

/** Its name; null when it can't be found. */
export async function nameOfFile(fileId: string): Promise<string | null> {
  const inner = { service: 'drive', resource: 'files', method: 'get', params: { fileId, fields: 'id,name' } }
  const { id, name } = await lookUp('gws', 'run', inner)
  return text(id) === fileId && text(name) ? text(name) : null
}

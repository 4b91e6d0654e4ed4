// Whoever shares or deletes a file in Google Drive is to see which one: its id says nothing.

import { record, text } from '../../../../shared/untrusted.ts'
import { isRun } from './google-calls.ts'
import type { SkillCall } from './known-skill.ts'
import { lookUp } from './look-up.ts'

/** The id of the file that a call is about; empty for a call that is about none. */
export function fileMeant(call: SkillCall): string {
  const isOfDrive = isRun(call) && text(call.inner.service).toLowerCase() === 'drive'
  return isOfDrive ? text(record(call.inner.params).fileId) : ''
}

/** The name of a file; null when it can't be found. */
export async function nameOfFile(fileId: string): Promise<string | null> {
  const inner = { service: 'drive', resource: 'files', method: 'get', params: { fileId, fields: 'id,name' } }
  const { id, name } = await lookUp('gws', 'run', inner)
  return text(id) === fileId && text(name) ? text(name) : null
}

// Looks up the name of a file in Google Drive. Calls contain only its id, but the user must see which file they share or
// delete.

import { record, text } from '../../../../shared/untrusted.ts'
import { isRun } from './google-calls.ts'
import type { SkillCall } from './known-skill.ts'
import { lookUp } from './look-up.ts'

/** The id of the file that a call is about, or an empty text. */
export function driveFileId(call: SkillCall): string {
  const isOfDrive = isRun(call) && text(call.inner.service).toLowerCase() === 'drive'
  return isOfDrive ? text(record(call.inner.params).fileId) : ''
}

/** Returns null if the file can't be found. */
export async function driveFileName(fileId: string): Promise<string | null> {
  const inner = { service: 'drive', resource: 'files', method: 'get', params: { fileId, fields: 'id,name' } }
  const { id, name } = await lookUp('gws', 'run', inner)
  return text(id) === fileId && text(name) ? text(name) : null
}

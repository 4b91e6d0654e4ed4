import { join } from 'node:path'
import { record } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'

/** The user doesn't want to be asked whether the notes of a meeting should go to its invitees. */
export function isNotesPromptDismissed(folder: string): boolean {
  return Boolean(record(readJson(join(folder, 'notes-prompt.json'))).dismissedAt)
}

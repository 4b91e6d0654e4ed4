// Remembers into which meetings the assistant has written something that may repeat the user's mail. Whoever reads such a meeting
// to the model has to know, since nothing of a mail may reach coding agents.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

const FILE = 'quotes-mail.json'

export function markMeetingOfMail(id: string): void {
  writeFileAtomicSync(join(existingFolder(id), FILE), '{}\n')
}

export function mayMeetingQuoteMail(id: string): boolean {
  return existsSync(join(folderForId(id), FILE))
}

// Keeps the marks of what the assistant has written into a meeting: whether it may repeat other people, or the user's mail. Whoever reads
// such a meeting to the model has to know.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { parsedJson, record } from '../../shared/untrusted.ts'
import { type Marks, marksOfAll, storedMarks } from '../chat/marks.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

/** Earlier versions only had this file for mails, and it was empty. */
const FILE = 'quotes-mail.json'

export function markMeeting(id: string, marks: Marks): void {
  const all = marksOfAll([marksOfMeeting(id), marks])
  if (all.quotesOthers || all.quotesMail)
    writeFileAtomicSync(join(existingFolder(id), FILE), `${JSON.stringify(all)}\n`)
}

export function marksOfMeeting(id: string): Marks {
  const path = join(folderForId(id), FILE)
  return existsSync(path) ? storedMarks(record(parsedJson(readText(path)))) : marksOfAll([])
}

export const mayMeetingQuoteMail = (id: string): boolean => marksOfMeeting(id).quotesMail

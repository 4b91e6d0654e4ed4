// The documents that the user has attached to a meeting. Copies of them are in its folder `context/`, and their texts
// in `context.md`.

import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

/** Returns the folder for the copies. Throws when the meeting has been deleted. */
export function documentsFolder(id: string): string {
  const documents = join(existingFolder(id), 'context')
  mkdirSync(documents, { recursive: true })
  return documents
}

/** Returns the paths of the copies. */
export function attachedDocuments(id: string): string[] {
  const documents = join(folderForId(id), 'context')
  if (!existsSync(documents)) return []
  return readdirSync(documents)
    .filter((name) => !name.startsWith('.'))
    .map((name) => join(documents, name))
}

export function storeDocumentTexts(id: string, markdown: string): void {
  writeFileAtomicSync(contextPath(existingFolder(id)), markdown)
}

/** Returns the texts of all documents; empty when there are none. */
export function readDocumentTexts(folder: string): string {
  return readText(contextPath(folder))
}

function contextPath(folder: string): string {
  return join(folder, 'context.md')
}

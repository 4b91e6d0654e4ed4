// What the user gave a meeting to read: copies of the documents lie in `context/`, and what they say in `context.md`.

import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

/** Where the copies go. Throws for a meeting that is gone. */
export function documentsFolder(id: string): string {
  const documents = join(existingFolder(id), 'context')
  mkdirSync(documents, { recursive: true })
  return documents
}

/** The paths of the copies. */
export function attachedDocuments(id: string): string[] {
  const documents = join(folderForId(id), 'context')
  if (!existsSync(documents)) return []
  return readdirSync(documents)
    .filter((name) => !name.startsWith('.'))
    .map((name) => join(documents, name))
}

export function storeContext(id: string, markdown: string): void {
  writeFileAtomicSync(contextPath(existingFolder(id)), markdown)
}

/** Empty when there are no documents. */
export function readContext(folder: string): string {
  return readText(contextPath(folder))
}

export function hasContext(folder: string): boolean {
  return existsSync(contextPath(folder))
}

function contextPath(folder: string): string {
  return join(folder, 'context.md')
}

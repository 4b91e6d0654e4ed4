// What the user gave a meeting to read: copies of the documents lie in `context/`, and what they say in `context.md`.

import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { existingFolder } from './meeting-folders.ts'

/** Where the copies go. Throws for a meeting that is gone. */
export function documentsFolder(id: string): string {
  const documents = join(existingFolder(id), 'context')
  mkdirSync(documents, { recursive: true })
  return documents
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

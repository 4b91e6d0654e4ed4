// Where the clips lie that came from the phone: each as it was sent, with a note of the page that it became.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readText } from '../foundation/read-text.ts'

export function clipsRoot(): string {
  return dataPath('data', 'clips')
}

export function clipFolder(id: string): string {
  return join(clipsRoot(), ...id.split('/'))
}

export function readClip(id: string): string {
  return readText(join(clipFolder(id), 'content.md'))
}

/** Without a place when the same text was in Knowledge already. */
export type KnownPage = { title: string } & Partial<PagePlace>

const pageNote = (id: string) => join(clipFolder(id), 'page.json')

/** The clip is in Knowledge, and nothing is left to be done. */
export function isClipHere(id: string): boolean {
  return existsSync(pageNote(id))
}

export function savePage(id: string, page: KnownPage): void {
  writeJsonAtomicSync(pageNote(id), page)
}

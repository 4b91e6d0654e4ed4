// The folder of clips from the phone. Each clip is stored as the phone has sent it, with a record of its Knowledge
// page.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { PagePlace } from '../../shared/contract/wiki.ts'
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

/**
 * The Knowledge page of a clip. Without a place if the same text was already in Knowledge, so that no page was made.
 */
export type ClipPage = { title: string } & Partial<PagePlace>

const pageRecordPath = (id: string) => join(clipFolder(id), 'page.json')

/** Whether a clip was imported completely. The record of its page is written last. */
export function isClipImported(id: string): boolean {
  return existsSync(pageRecordPath(id))
}

export function saveClipPage(id: string, page: ClipPage): void {
  writeJsonAtomicSync(pageRecordPath(id), page)
}

// The folder of clips from the phone. Each clip is stored as the phone has sent it, with a record of its Knowledge
// page.

import { existsSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { samePage } from '../../shared/knowledge/page-place.ts'
import { onlyText, record, text } from '../../shared/untrusted.ts'
import { flushSoon, writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { readJson, readText } from '../foundation/read-text.ts'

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

/** What is known of a clip that was imported. */
interface ClipRecord extends ClipPage {
  /** The name of the memory that was made from it. */
  memory?: string
}

const pageRecordPath = (id: string) => join(clipFolder(id), 'page.json')

/** Whether a clip was imported completely. The record of its page is written last. */
export function isClipImported(id: string): boolean {
  return existsSync(pageRecordPath(id))
}

export function saveClipPage(id: string, page: ClipRecord): void {
  writeJsonAtomicSync(pageRecordPath(id), page)
}

export function readClipRecord(id: string): ClipRecord {
  const { title, wiki, relPath, memory } = record(readJson(pageRecordPath(id)))
  return {
    title: text(title),
    wiki: onlyText(wiki),
    relPath: onlyText(relPath),
    memory: onlyText(memory),
  }
}

export function deleteClip(id: string): void {
  rmSync(clipFolder(id), { recursive: true, force: true })
  flushSoon(dirname(clipFolder(id)))
}

/** Returns the ids of the clips that were made into this page. Usually, that is one, or none. */
export function clipsOfPage(page: PagePlace, pageText: string): string[] {
  const ids = foldersIn(clipsRoot()).flatMap((day) =>
    foldersIn(join(clipsRoot(), day)).map((leaf) => `${day}/${leaf}`),
  )
  return ids.filter((id) => {
    const { wiki, relPath } = readClipRecord(id)
    if (wiki && relPath) return samePage({ wiki, relPath }, page)
    const content = readClip(id).trim()
    return isClipImported(id) && content !== '' && pageText.includes(content)
  })
}

/** To be called when a page has moved. */
export function followMovedClip(from: PagePlace, to: PagePlace): void {
  for (const id of clipsOfPage(from, '')) saveClipPage(id, { ...readClipRecord(id), ...to })
}

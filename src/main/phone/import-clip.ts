// Adds a clip to Knowledge. A clip is something that the user has shared with Ombrel on the phone, such as an article.

import { existsSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { AlreadyInKnowledge, ingestDocument } from '../documents/ingest.ts'
import { flush } from '../foundation/atomic-write.ts'
import { captureWiki } from '../knowledge/wikis.ts'
import { queueWork } from '../tasks/work-queue.ts'
import { type ClipPage, clipFolder, readClip, saveClipPage } from './clip-folder.ts'
import type { SavedClip } from './clip-memory.ts'
import { downloadFiles, type WithKey } from './fetch-file.ts'
import { CLIP_IMAGES, logId, type PhoneItem } from './phone-item.ts'
import { tellSaved } from './phone-notices.ts'

export async function importClip(item: WithKey<PhoneItem>): Promise<void> {
  const { id, source, url, day } = item
  const folder = clipFolder(id)
  // After a crash the clip may already be stored here, and may even have its page.
  const isRetry = existsSync(folder)
  if (!isRetry) {
    renameSync(await downloadFiles(item, folder), folder)
    await flush(dirname(folder))
  }
  const title = clipTitle(item, readClip(id))
  const page = await addPage({ ...item, title }, isRetry)
  const saved: SavedClip = { id, title, source, url, day }
  queueWork('clip-saved', `clip:${id}`, { payload: saved })
  saveClipPage(id, page)
  tellSaved(page.title, source)
}

async function addPage(item: PhoneItem, isRetry: boolean): Promise<ClipPage> {
  const { id, title: clipsTitle } = item
  const attachments = CLIP_IMAGES.map((name) => join(clipFolder(id), name))
    .filter((path) => existsSync(path))
    .map((path) => ({ path, caption: clipsTitle }))
  const source = { kind: 'text', text: clipPageText(item, readClip(id)), title: clipsTitle } as const
  try {
    const { wiki, relPath, title } = await ingestDocument(
      { source, wiki: captureWiki(), attachments },
      { refusesCopies: isRetry, via: 'phone' },
    )
    return { wiki, relPath, title }
  } catch (error) {
    if (!(error instanceof AlreadyInKnowledge)) throw error
    console.log(`[mobileSync] ${logId(id)}: not added to Knowledge: ${errMsg(error)}`)
    return { title: clipsTitle }
  }
}

export function clipTitle({ title }: Pick<PhoneItem, 'title'>, content: string): string {
  return title || /^# (.*)/m.exec(content)?.[1]?.trim() || 'Saved from iPhone'
}

/** Returns the text of the page: its title, where the clip comes from, and then its content. */
export function clipPageText(clip: Omit<PhoneItem, 'kind'>, content: string): string {
  const { title, url, source, day } = clip
  const [, ownHeading, body = ''] = /^(# .*)?([\s\S]*)$/.exec(content.trim())!
  const origin = url || source
  return [
    ownHeading ?? `# ${title}`,
    origin && !/^Source: /m.test(body) && `Source: ${origin}`,
    `_Shared to Ombrel from ${source || 'your iPhone'} on ${day}._`,
    body.trim(),
  ]
    .filter(Boolean)
    .join('\n\n')
}

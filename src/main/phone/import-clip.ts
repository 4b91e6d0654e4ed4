// What the user shared on the phone, such as an article, becomes a page in Knowledge.

import { existsSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { AlreadyInKnowledge, ingestDocument } from '../documents/ingest.ts'
import { getKnowledgeWiki } from '../foundation/settings.ts'
import { queueWork } from '../tasks/work-queue.ts'
import { clipFolder, type KnownPage, readClip, savePage } from './clip-folder.ts'
import type { SavedClip } from './clip-memory.ts'
import { clipPageText, clipTitle } from './clip-page.ts'
import { keepNames, type Opened, stageFiles } from './fetch-file.ts'
import { CLIP_IMAGES, logId, type PhoneItem } from './phone-item.ts'
import { tellSaved } from './phone-notices.ts'

export async function importClip(item: Opened<PhoneItem>): Promise<void> {
  const { id, source, url, day } = item
  const folder = clipFolder(id)
  // An earlier try may have come this far, and perhaps even made the page.
  const isTriedAgain = existsSync(folder)
  if (!isTriedAgain) {
    renameSync(await stageFiles(item, folder), folder)
    await keepNames(dirname(folder))
  }
  const title = clipTitle(item, readClip(id))
  const page = await addPage({ ...item, title }, isTriedAgain)
  const saved: SavedClip = { id, title, source, url, day }
  queueWork('clip-saved', `clip:${id}`, { payload: saved })
  savePage(id, page)
  tellSaved(page.title, source)
}

async function addPage(item: PhoneItem, isTriedAgain: boolean): Promise<KnownPage> {
  const { id, title } = item
  const attachments = CLIP_IMAGES.map((name) => join(clipFolder(id), name))
    .filter((path) => existsSync(path))
    .map((path) => ({ path, caption: title }))
  const source = { kind: 'text', text: clipPageText(item, readClip(id)), title } as const
  try {
    const {
      wiki,
      relPath,
      title: given,
    } = await ingestDocument(
      { source, wiki: getKnowledgeWiki(), attachments },
      { refusesCopies: isTriedAgain },
    )
    return { wiki, relPath, title: given }
  } catch (error) {
    if (!(error instanceof AlreadyInKnowledge)) throw error
    console.log(`[mobileSync] ${logId(id)}: not added to Knowledge: ${errMsg(error)}`)
    return { title }
  }
}

// A meeting or voice note from the phone becomes a meeting like any other.

import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { UnreadableError } from '../account/sync-envelope.ts'
import { readText } from '../foundation/read-text.ts'
import { pagesChanged } from '../knowledge/pages.ts'
import { folderForId, hasSession, readSession } from '../meetings/meeting-folders.ts'
import { storeMeetingType } from '../meetings/meeting-type.ts'
import { ensureSnapshotFromFolder } from '../meetings/snapshot-page.ts'
import { ensureFinalize } from '../minutes/finalize.ts'
import { adoptImportedSummary } from '../minutes/imported-summary.ts'
import { markSummaryPending } from '../minutes/pending.ts'
import { keepNames, type Opened, STAGING, stageFiles } from './fetch-file.ts'
import { logId, type PhoneItem } from './phone-item.ts'
import { notesWithPhotos, phonePhotos } from './phone-photos.ts'
import { localizeSession } from './phone-session.ts'

export function isMeetingHere(id: string): boolean {
  return hasSession(folderForId(id))
}

/** The phone's copy may go once this is done: the meeting is in the list and in Knowledge, and its minutes will come. */
export async function importMeeting(item: Opened<PhoneItem>): Promise<void> {
  const { id } = item
  const folder = folderForId(id)
  // Without its record nobody would ever see it here.
  if (!item.files.includes('session.json')) throw new UnreadableError('session.json is missing')
  const staging = await stageFiles(item, folder, (name, path) => {
    if (name === 'session.json') localize(path, folder)
  })
  if (readSession(staging)?.kind === 'note') await storeMeetingType(id + STAGING, 'memo')
  landPhotos(staging)

  // Marked first: whatever ends the application now, the next start writes the minutes of what it finds.
  markSummaryPending(id)
  moveIntoPlace(staging, folder)
  await keepNames(dirname(folder))
  await writePage(id)
  void seeToMinutes(id)
}

function localize(path: string, folder: string): void {
  const session = localizeSession(readFileSync(path, 'utf8'), folder)
  if (!session) throw new UnreadableError('session.json holds no record')
  writeFileSync(path, session, { flush: true })
}

function landPhotos(staging: string): void {
  const photos = phonePhotos(readText(join(staging, 'photos.json'))).filter(({ file }) =>
    existsSync(join(staging, file)),
  )
  if (photos.length === 0) return
  mkdirSync(join(staging, 'images'))
  for (const { file, rel } of photos) renameSync(join(staging, file), join(staging, rel))
  const notes = join(staging, 'notes.md')
  writeFileSync(notes, notesWithPhotos(readText(notes), photos), { flush: true })
}

function moveIntoPlace(staging: string, folder: string): void {
  // What is left of a meeting without its record would refuse the new one for good.
  if (existsSync(folder)) renameSync(folder, `${folder}.before-${Date.now()}`)
  renameSync(staging, folder)
}

/** Does nothing for a meeting that has its page. */
export async function writePage(id: string): Promise<void> {
  try {
    if (await ensureSnapshotFromFolder(id)) pagesChanged.emit()
  } catch (error) {
    console.warn(`[mobileSync] ${logId(id)}: Knowledge page not written: ${errMsg(error)}`)
  }
}

async function seeToMinutes(id: string): Promise<void> {
  try {
    if (!(await adoptImportedSummary(id))) await ensureFinalize(id)
  } catch (error) {
    console.warn(`[mobileSync] ${logId(id)}: finalize failed: ${errMsg(error)}`)
  }
}

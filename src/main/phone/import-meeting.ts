// A meeting or voice note from the phone becomes a meeting like any other.

import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { UnreadableError } from '../account/sync-envelope.ts'
import { freeName } from '../foundation/file-name.ts'
import { readText } from '../foundation/read-text.ts'
import { pagesChanged } from '../knowledge/pages.ts'
import { folderForId, leafOf, readSession, UNFINISHED } from '../meetings/meeting-folders.ts'
import { createMeetingPage, hasMeetingPage } from '../meetings/meeting-page.ts'
import { storeMeetingType } from '../meetings/meeting-type.ts'
import { ensureSummary } from '../minutes/ensure-summary.ts'
import { adoptImportedSummary } from '../minutes/imported-summary.ts'
import { markSummaryPending } from '../minutes/pending.ts'
import { keepNames, type Opened, stageFiles } from './fetch-file.ts'
import { logId, type PhoneItem } from './phone-item.ts'
import { notesWithPhotos, phonePhotos } from './phone-photos.ts'
import { localizeSession } from './phone-session.ts'

/**
 * The id that the phone's meeting has here. It is the phone's own, unless another meeting has that: this machine may have
 * begun to record the same event in the same second. Nor does it share a page with last week's, whose name lacks the day.
 */
export function idHere(phonesId: string): string {
  return freeName(phonesId, (id) =>
    existsSync(folderForId(id)) ? !isFromPhone(id) : hasMeetingPage(leafOf(id)),
  )
}

function isFromPhone(id: string): boolean {
  return readSession(folderForId(id))?.mode === 'ios'
}

/**
 * Answers the meeting's id. The phone's copy may go once this is done: the meeting is in the list and in Knowledge, and its
 * minutes will come.
 */
export async function importMeeting(item: Opened<PhoneItem>): Promise<string> {
  const id = idHere(item.id)
  const folder = folderForId(id)
  // Without its record nobody would ever see it here.
  if (!item.files.includes('session.json')) throw new UnreadableError('session.json is missing')
  const staging = await stageFiles(item, folder, (name, path) => {
    if (name === 'session.json') localize(path, folder)
  })
  if (readSession(staging)?.kind === 'note') await storeMeetingType(id + UNFINISHED, 'memo')
  landPhotos(staging)

  // Marked first: whatever ends the application now, the next start writes the minutes of what it finds.
  markSummaryPending(id)
  renameSync(staging, folder)
  await keepNames(dirname(folder))
  await writePage(id)
  void seeToMinutes(id)
  return id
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

/** Does nothing for a meeting that has its page. */
export async function writePage(id: string): Promise<void> {
  try {
    if (await createMeetingPage(id)) pagesChanged.emit()
  } catch (error) {
    console.warn(`[mobileSync] ${logId(id)}: Knowledge page not written: ${errMsg(error)}`)
  }
}

async function seeToMinutes(id: string): Promise<void> {
  try {
    if (!(await adoptImportedSummary(id))) await ensureSummary(id)
  } catch (error) {
    console.warn(`[mobileSync] ${logId(id)}: finalize failed: ${errMsg(error)}`)
  }
}

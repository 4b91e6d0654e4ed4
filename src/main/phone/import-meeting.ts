// Stores a meeting or voice note from the phone like one that was recorded here.

import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { UnreadableError } from '../account/sync-envelope.ts'
import { flush } from '../foundation/atomic-write.ts'
import { freeName } from '../foundation/file-name.ts'
import { readText } from '../foundation/read-text.ts'
import { pagesChanged } from '../knowledge/pages.ts'
import { folderForId, leafOf, readSession, UNFINISHED } from '../meetings/meeting-folders.ts'
import { createMeetingPage, hasMeetingPage } from '../meetings/meeting-page.ts'
import { storeMeetingType } from '../meetings/meeting-type.ts'
import { markRecordedHere } from '../meetings/recorded-here.ts'
import { ensureSummary } from '../summaries/ensure-summary.ts'
import { markSummaryPending } from '../summaries/pending.ts'
import { adoptImportedSummary } from '../summaries/store-result.ts'
import { downloadFiles, type WithKey } from './fetch-file.ts'
import { logId, type PhoneItem } from './phone-item.ts'
import { notesWithPhotos, phonePhotos } from './phone-photos.ts'

/**
 * Returns the id for a meeting from the phone. That is the phone's own id, or the same with a number in two cases: this
 * machine has recorded a meeting that began in the same second, or another meeting already has the name of its
 * Knowledge page. That name contains the time but not the day, so the same meeting a week earlier can have it.
 */
export function localMeetingId(phoneId: string): string {
  return freeName(phoneId, (id) =>
    existsSync(folderForId(id)) ? !isFromPhone(id) : hasMeetingPage(leafOf(id)),
  )
}

function isFromPhone(id: string): boolean {
  return readSession(folderForId(id))?.mode === 'ios'
}

/**
 * Stores a meeting and returns its id. Once this is done, the copy on the gateway can be deleted: the meeting is in the
 * list and in Knowledge, and its summary is sure to be written, even after a crash.
 */
export async function importMeeting(item: WithKey<PhoneItem>): Promise<string> {
  const id = localMeetingId(item.id)
  const folder = folderForId(id)
  // Without its record, the meeting would not appear in any list.
  if (!item.files.includes('session.json')) throw new UnreadableError('session.json is missing')
  const staging = await downloadFiles(item, folder, (name, path) => {
    if (name === 'session.json') localize(path, folder)
  })
  if (readSession(staging)?.kind === 'note') await storeMeetingType(id + UNFINISHED, 'memo')
  movePhotosToNotes(staging)
  markRecordedHere(staging)

  // Marked before the folder gets its name: if the application ends in between, the next start writes the summary.
  markSummaryPending(id)
  renameSync(staging, folder)
  await flush(dirname(folder))
  await ensureMeetingPage(id)
  void provideSummary(id)
  return id
}

function localize(path: string, folder: string): void {
  const session = localizeSession(readFileSync(path, 'utf8'), folder)
  if (!session) throw new UnreadableError('session.json holds no record')
  writeFileSync(path, session, { flush: true })
}

function movePhotosToNotes(staging: string): void {
  const photos = phonePhotos(readText(join(staging, 'photos.json'))).filter(({ file }) =>
    existsSync(join(staging, file)),
  )
  if (photos.length === 0) return
  mkdirSync(join(staging, 'images'))
  for (const { file, rel } of photos) renameSync(join(staging, file), join(staging, rel))
  const notes = join(staging, 'notes.md')
  writeFileSync(notes, notesWithPhotos(readText(notes), photos), { flush: true })
}

/** Writes the Knowledge page of a meeting if it has none. */
export async function ensureMeetingPage(id: string): Promise<void> {
  try {
    if (await createMeetingPage(id)) pagesChanged.emit()
  } catch (error) {
    console.warn(`[mobileSync] ${logId(id)}: Knowledge page not written: ${errMsg(error)}`)
  }
}

/** Keeps the summary that the phone has sent, or has a new one written. */
async function provideSummary(id: string): Promise<void> {
  try {
    if (!(await adoptImportedSummary(id))) await ensureSummary(id)
  } catch (error) {
    console.warn(`[mobileSync] ${logId(id)}: finalize failed: ${errMsg(error)}`)
  }
}

/** The wiki for meetings from the phone that name no valid one. */
const USUAL_WIKI = 'work'

/**
 * Changes the phone's record of a meeting (`session.json`) into one that fits this machine, where the meeting is stored in
 * `folder`. Returns null if the record isn't valid.
 */
export function localizeSession(phoneRecord: string, folder: string): string | null {
  const session = parsedJson(phoneRecord)
  if (!isRecord(session)) return null
  const { wiki } = session
  const local = {
    ...session,
    folder,
    // The meeting store recognises meetings from the phone by this mode.
    mode: 'ios',
    wiki: typeof wiki === 'string' && /^[a-z\d][a-z\d_-]{0,39}$/.test(wiki) ? wiki : USUAL_WIKI,
    // The phone may have left it open, but nothing is being recorded here.
    status: 'closed',
  }
  return `${JSON.stringify(local, null, 2)}\n`
}

// The notes that the user writes during a meeting, with the pictures that they paste. Several windows and the assistant
// may change the notes at the same time, and their changes are merged here. The local service, which stores the notes,
// may be slow, away or refuse: no text is dropped before it is on the disk.

import { isUtf8 } from 'node:buffer'
import { randomInt } from 'node:crypto'
import { existsSync } from 'node:fs'
import { copyFile, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { DesktopWindow } from '../../platform/desktop.ts'
import { extOf } from '../../shared/documents.ts'
import { checkImageSize, NOTE_IMAGE_REL_RE } from '../../shared/meetings/note-images.ts'
import { joinText } from '../../shared/words/merge-texts.ts'
import { flushSoon, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { readText } from '../foundation/read-text.ts'
import { localServiceFetch } from '../service/local-service.ts'
import { sessionPath } from '../service/session-path.ts'
import { pushToOthers } from '../windows/push.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

/** The newest notes of meetings whose notes are not on the disk yet. */
const unsaved = new Map<string, string>()

/**
 * Stores the notes as a window has changed them. `known` are the texts that the window may have started from, the
 * likeliest first: what others have changed since then stays. Returns the merged notes.
 */
export function saveNotes(
  id: string,
  notes: string,
  known: readonly string[],
  window: DesktopWindow | null = null,
): Promise<string> {
  return changeNotes(id, (now) => joinText(known, notes, now), window)
}

/** Changes the notes and tells all windows except `window`, which has made the change. */
export async function changeNotes(
  id: string,
  change: (notes: string) => string,
  window: DesktopWindow | null = null,
): Promise<string> {
  const file = notesPath(id)
  const notes = change(readNotes(id))
  unsaved.set(id, notes)
  // The other windows are told before the notes are on the disk, since the user may already be typing there.
  pushToOthers(window, 'recording:notesChanged', { id, text: notes })
  // One after the other, so that a save that was slow can't write its old text over a newer one.
  await inTurn(`notes of ${id}`, () => storeNewest(id, file))
  return readNotes(id)
}

/** Returns the latest notes, whether they are on the disk yet or not. */
export function readNotes(id: string): string {
  const file = notesPath(id)
  return unsaved.get(id) ?? readText(file)
}

export function notesPath(id: string): string {
  return join(folderForId(id), 'notes.md')
}

async function storeNewest(id: string, file: string): Promise<void> {
  const notes = unsaved.get(id)
  // An earlier save has already stored this text.
  if (notes === undefined) return
  await backUpForeignNotes(file)
  const refusal = await storeThroughService(id, notes)
  if (refusal) {
    // Notes that come late must not create the folder of a deleted meeting again.
    if (!existsSync(folderForId(id))) throw refusal
    try {
      writeFileAtomicSync(file, notes)
    } catch {
      throw refusal
    }
  }
  // The local service may not have done so.
  flushSoon(file)
  if (unsaved.get(id) === notes) unsaved.delete(id)
}

/**
 * Copies notes that another program has written in another encoding. They may have been read with broken letters, which
 * the new notes would then contain.
 */
async function backUpForeignNotes(file: string): Promise<void> {
  const stored = await readFile(file).catch(() => null)
  if (stored && !isUtf8(stored)) await copyFile(file, `${file}.bad-${Date.now()}`)
}

/** Has the local service store the notes. Returns null, or the error when it has not done so. */
async function storeThroughService(id: string, notes: string): Promise<Error | null> {
  try {
    const response = await localServiceFetch(sessionPath(id, 'notes.md'), {
      method: 'PUT',
      headers: { 'Content-Type': 'text/markdown' },
      body: notes,
    })
    await response.body?.cancel()
    return response.ok ? null : new Error(`save notes HTTP ${response.status}`)
  } catch (error) {
    return error as Error
  }
}

/** Stores a pasted picture and returns its path in the meeting's folder, by which the notes refer to it. */
export async function saveNoteImage(id: string, dataUrl: string): Promise<string> {
  const folder = existingFolder(id)
  const [, type, base64] =
    /^data:image\/(png|jpeg|jpg|gif|webp);base64,([A-Za-z0-9+/=]+)$/.exec(dataUrl) ?? []
  if (!type || !base64) throw new Error('not an image')
  const image = Buffer.from(base64, 'base64')
  checkImageSize(image.length)

  const stamp = `${Date.now().toString(36)}-${randomInt(36 ** 4).toString(36)}`
  const path = `images/note-${stamp}.${type === 'jpg' ? 'jpeg' : type}`
  writeFileAtomicSync(join(folder, path), image)
  return path
}

export async function readNoteImage(id: string, path: string): Promise<string> {
  const folder = folderForId(id)
  if (!NOTE_IMAGE_REL_RE.test(path)) throw new Error('bad image path')
  const image = await readFile(join(folder, path))
  const extension = extOf(path)
  return `data:image/${extension === 'jpg' ? 'jpeg' : extension};base64,${image.toString('base64')}`
}

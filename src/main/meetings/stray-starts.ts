// Recordings that never came to anything leave a folder behind, a local service that was restarted forgets a record that
// still says it runs, and a crash may leave half a record. All are put right when the folder is read, and only while it is
// known what records now.

import { existsSync, statSync } from 'node:fs'
import { readTextFile } from '../foundation/read-text.ts'
import { mayBeRecorded } from '../service/active-session.ts'
import { hasContext } from './context.ts'
import { changeSession, hasSession, isRunning, readSession, type SessionMeta } from './meeting-folders.ts'
import { hasNoteImages, notesPath } from './notes.ts'
import { hasSound } from './sound.ts'
import { readMinutes } from './summary/minutes-file.ts'
import { transcriptPath } from './transcript.ts'

/** The local service may take this long to report a start. */
const START_GRACE_MS = 3 * 60_000
const TRANSCRIPT_IDLE_MS = 2 * 60_000

/** The recording never ran, and nothing that was said or that the user left would be lost with the folder. */
export function isEmptyStart(id: string, folder: string, session: SessionMeta): boolean {
  return (
    neverRecorded(session) &&
    isForgotten(id, session) &&
    !hasUtterances(folder) &&
    !hasUserContent(id, folder)
  )
}

/** The record says that the meeting runs, but nobody records it. */
export function isOrphanedStart(id: string, session: SessionMeta, transcriptChangedAt = 0): boolean {
  return (
    isRunning(session) && isForgotten(id, session) && Date.now() - transcriptChangedAt >= TRANSCRIPT_IDLE_MS
  )
}

/**
 * Makes the record anew of a meeting whose own was cut off by a crash or a full disk: without one nobody would see what
 * was said. Null when nobody said anything, or when the record may still be written.
 */
export function mendRecord(id: string, folder: string): SessionMeta | null {
  const transcript = statSync(transcriptPath(folder), { throwIfNoEntry: false })
  if (!transcript || !hasSession(folder) || !hasUtterances(folder)) return null
  const known = {
    started_at: (startIn(id) ?? transcript.mtime).toISOString(),
    ended_at: transcript.mtime.toISOString(),
    status: 'closed',
  }
  if (!isForgotten(id, known)) return null
  console.warn(`[sessions] ${id}: its record is damaged and made anew`)
  try {
    changeSession(folder, known)
  } catch {
    return null
  }
  return readSession(folder)
}

/** The local time with which the name of a meeting's folder begins; null for any other name. */
function startIn(id: string): Date | null {
  const [, day, hour, minute] = /^(\d{4}-\d{2}-\d{2})[/_](\d{2})-?(\d{2})/.exec(id) ?? []
  const start = new Date(`${day}T${hour}:${minute}`)
  return Number.isNaN(start.getTime()) ? null : start
}

function neverRecorded({ status, mode, ended_reason = '' }: SessionMeta): boolean {
  return (
    status === 'not_recording' ||
    mode === 'native_failed' ||
    /^(?:start_failed|orphaned_start)/i.test(ended_reason)
  )
}

function isForgotten(id: string, session: Pick<SessionMeta, 'started_at'>): boolean {
  // Without a start time this is NaN, and nothing is ever that old.
  const age = Date.now() - Date.parse(session.started_at ?? '')
  return age > START_GRACE_MS && !mayBeRecorded(id)
}

function hasUtterances(folder: string): boolean {
  return mayHold(transcriptPath(folder), /^## /m)
}

function hasUserContent(id: string, folder: string): boolean {
  return (
    mayHold(notesPath(id), /\S/) ||
    readMinutes(folder)?.userEdited === true ||
    hasNoteImages(folder) ||
    hasContext(folder) ||
    hasSound(folder)
  )
}

/** A file that can't be read may hold anything. */
function mayHold(path: string, words: RegExp): boolean {
  try {
    return words.test(readTextFile(path))
  } catch {
    return existsSync(path)
  }
}

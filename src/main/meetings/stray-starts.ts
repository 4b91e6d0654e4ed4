// Recordings that never came to anything leave a folder behind, and a local service that was restarted forgets a record
// that still says it runs. Both are put right when the folder is read, and only while it is known what records now.

import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { activeSessionsSnapshot } from './active-sessions.ts'
import { isLive, type SessionMeta } from './meeting-folders.ts'

const SNAPSHOT_MAX_AGE_MS = 30_000
/** The local service may take this long to report a start. */
const START_GRACE_MS = 3 * 60_000
const TRANSCRIPT_IDLE_MS = 2 * 60_000

/** The recording never ran, and nothing that was said or that the user left would be lost with the folder. */
export function isEmptyStart(id: string, folder: string, session: SessionMeta): boolean {
  return (
    neverRecorded(session) && isForgotten(id, session) && !hasUtterances(folder) && !hasUserContent(folder)
  )
}

/** The record says that the meeting runs, but nobody records it. */
export function isOrphanedStart(id: string, session: SessionMeta, transcriptChangedAt = 0): boolean {
  return isLive(session) && isForgotten(id, session) && Date.now() - transcriptChangedAt >= TRANSCRIPT_IDLE_MS
}

function neverRecorded({ status, mode, ended_reason = '' }: SessionMeta): boolean {
  return (
    status === 'not_recording' ||
    mode === 'native_failed' ||
    /^(?:start_failed|orphaned_start)/i.test(ended_reason)
  )
}

function isForgotten(id: string, session: SessionMeta): boolean {
  const { ids, ageMs } = activeSessionsSnapshot()
  // Without a start time this is NaN, and nothing is ever that old.
  const age = Date.now() - Date.parse(session.started_at ?? '')
  return ageMs <= SNAPSHOT_MAX_AGE_MS && !ids.has(id) && age > START_GRACE_MS
}

function hasUtterances(folder: string): boolean {
  return mayHold(join(folder, 'transcript.md'), /^## /m)
}

function hasUserContent(folder: string): boolean {
  return (
    mayHold(join(folder, 'notes.md'), /\S/) ||
    ['images', 'context.md'].some((name) => existsSync(join(folder, name)))
  )
}

/** A file that can't be read may hold anything. */
function mayHold(path: string, words: RegExp): boolean {
  try {
    return words.test(readFileSync(path, 'utf8'))
  } catch {
    return existsSync(path)
  }
}

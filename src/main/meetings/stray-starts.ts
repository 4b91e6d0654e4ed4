// Finds folders of meetings that are not in order: a recording that never began leaves one behind, a record may say
// that a meeting is running although the local service has forgotten it, and a crash may leave half a record. They are
// put in order when the folder is read, and only when it is known what is being recorded now.

import { existsSync, readdirSync, statSync } from 'node:fs'
import { readFront, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { isWithin } from '../foundation/is-within.ts'
import { readTextFile } from '../foundation/read-text.ts'
import { mayBeRecorded } from '../service/active-session.ts'
import { changeSession, hasSession, isRunning, readSession, type SessionMeta } from './meeting-folders.ts'
import { notesPath } from './notes.ts'
import { isRecordedElsewhere, isRecordedHere, MACHINE_FILE } from './recorded-here.ts'
import { transcriptPath } from './transcript.ts'

/** After a start, the local service may take this long to list the recording. */
const START_GRACE_MS = 3 * 60_000
const TRANSCRIPT_IDLE_MS = 2 * 60_000
/** Another computer may be recording for hours, while its files arrive here late. */
const ELSEWHERE_IDLE_MS = 24 * 60 * 60_000

/** All that the folder of a meeting has in it when neither the user nor a model has written anything. */
const FILES_OF_A_START = new Set([
  'session.json',
  'transcript.md',
  'notes.md',
  'health.json',
  'invite.json',
  'meeting-type.json',
  MACHINE_FILE,
  '.DS_Store',
])

/** Whether the recording never ran, and deleting its folder would lose neither words nor anything by the user. */
export function isEmptyStart(id: string, folder: string, session: SessionMeta): boolean {
  return (
    neverRecorded(session) &&
    isForgotten(id, session) &&
    !hasUtterances(folder) &&
    holdsNothingWritten(id, folder)
  )
}

/**
 * Whether a folder has nothing in it but what each start makes, apart from the words of the transcript. A file that is
 * unknown here counts as written by somebody. So does an empty transcript: a recording has none until somebody speaks,
 * but a cloud drive puts such a file in the place of one that is still on its way.
 */
export function holdsNothingWritten(id: string, folder: string): boolean {
  const transcript = statSync(transcriptPath(folder), { throwIfNoEntry: false })
  return (
    transcript?.size !== 0 &&
    readdirSync(folder).every((name) => FILES_OF_A_START.has(name)) &&
    !mayHold(notesPath(id), /\S/)
  )
}

/** Whether the record says that the meeting is running although nobody is recording it. */
export function isOrphanedStart(
  id: string,
  folder: string,
  session: SessionMeta,
  transcriptChangedAt = Date.parse(session.started_at ?? ''),
): boolean {
  if (!isRunning(session) || !isForgotten(id, session)) return false
  const idleMs = isRecordedElsewhere(folder) ? ELSEWHERE_IDLE_MS : TRANSCRIPT_IDLE_MS
  return !isWithin(idleMs, transcriptChangedAt)
}

/**
 * Makes a new record for a meeting whose own is damaged: without one, the transcript would not be shown anywhere. Returns
 * null when nobody has said anything, or when the record may still be being written.
 *
 * A crash or a full disk has cut off a record that was written here, so the new one is stored. That of another computer
 * may still be on its way, and storing ours would replace it there, too.
 */
export function mendRecord(id: string, folder: string): SessionMeta | null {
  const transcript = statSync(transcriptPath(folder), { throwIfNoEntry: false })
  if (!transcript || !hasSession(folder) || !hasUtterances(folder)) return null
  const startedAt = startIn(id) ?? transcript.mtime
  const known = {
    ...factsInHead(readTextFile(transcriptPath(folder))),
    started_at: startedAt.toISOString(),
    ended_at: transcript.mtime.toISOString(),
    status: 'closed',
  }
  if (!isForgotten(id, known)) return null
  if (!isRecordedHere(folder) && Date.now() - startedAt.getTime() < ELSEWHERE_IDLE_MS)
    return { also_spoken: [], participants: [], ...known }
  console.warn(`[sessions] ${id}: its record is damaged and made anew`)
  try {
    changeSession(folder, known)
  } catch {
    return null
  }
  return readSession(folder)
}

/** Returns what the lines above the first utterance say about the meeting. */
function factsInHead(transcript: string): Partial<SessionMeta> {
  const { front, body } = splitFrontmatter(transcript)
  const head = body.slice(0, body.search(/^## /m))
  const [, heading = ''] = /^# (.+)/m.exec(head) ?? []
  const said = readFront(`${front}\n${head}`)
  const title = said.field('title') || heading.trim()
  const wiki = said.field('wiki')
  const participants = said.items('participants')
  return {
    ...(title && title !== 'Transcript' && { title }),
    ...(wiki && { wiki }),
    ...(participants.length > 0 && { participants }),
  }
}

/** Reads the local time at the beginning of a meeting's folder name; null for any other name. */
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
  // Without a start time, the age is NaN, which is never greater. If the clock was set back, the start lies in the future.
  const age = Math.abs(Date.now() - Date.parse(session.started_at ?? ''))
  return age > START_GRACE_MS && !mayBeRecorded(id)
}

export function hasUtterances(folder: string): boolean {
  return mayHold(transcriptPath(folder), /^## /m)
}

/** Whether a file contains this pattern. A file that can't be read counts as if it did. */
function mayHold(path: string, words: RegExp): boolean {
  try {
    return words.test(readTextFile(path))
  } catch {
    return existsSync(path)
  }
}

// Knows the folders of the meetings, and reads and changes the record that each of them has in `session.json`. The
// local service writes that file while it records, so Ombrel changes only single fields and leaves the others as they
// are.

import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { isLive } from '../../shared/meetings/meeting-status.ts'
import { flag, onlyText, record, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { readJson } from '../foundation/read-text.ts'
import { stateFile } from '../foundation/state-file.ts'
import { transcriptPath } from './transcript.ts'

export function meetingsRoot(): string {
  return dataPath('data', 'note-taking')
}

/** Whether an id may be used as part of a path. Pages, links and the assistant can all send any id. */
export function isSafeId(id: string): boolean {
  return id !== '' && !id.includes('..') && !/[\\\0]|^\//.test(id)
}

export function assertSafeId(id: string): void {
  if (!isSafeId(id)) throw new Error(`unsafe session id rejected: ${id}`)
}

export function folderForId(id: string): string {
  assertSafeId(id)
  return join(meetingsRoot(), ...id.split('/'))
}

export class MeetingNotFound extends ErrorForUser {
  constructor() {
    super({ en: 'Meeting not found', zh: '找不到这场会议' })
  }
}

/**
 * Returns the folder of a meeting for writing into it. Throws when the meeting has been deleted, since a new file would
 * bring its folder back.
 */
export function existingFolder(id: string): string {
  const folder = folderForId(id)
  if (!hasSession(folder)) throw new MeetingNotFound()
  return folder
}

/** The folder of a meeting has this ending while the import from the phone is still filling it. */
export const UNFINISHED = '.mobile-sync'

/** Returns the name of a meeting's own folder, without the day. The meeting's page in Knowledge has the same name. */
export function leafOf(id: string): string {
  return id.slice(id.indexOf('/') + 1)
}

/** Returns the day with which the id of a meeting begins. */
export function dayOfMeeting(id: string): string {
  return id.slice(0, '2026-12-31'.length)
}

/** The fields of `session.json` that Ombrel reads, with the names that they have there. */
export interface SessionMeta {
  title?: string
  started_at?: string
  ended_at?: string
  status?: string
  ended_reason?: string
  mode?: string
  kind?: string
  language?: string
  also_spoken: string[]
  summary_language?: string
  wiki?: string
  participants: string[]
  /**
   * Whether the name of the meeting's page in Knowledge also contains the day, because another meeting's page had the
   * usual name.
   */
  has_dated_page?: boolean
}

export function sessionPath(folder: string): string {
  return join(folder, 'session.json')
}

/** Also true when the record is damaged. */
export function hasSession(folder: string): boolean {
  return existsSync(sessionPath(folder))
}

/** Returns null when the folder has no readable record, and so isn't a meeting. */
export function readSession(folder: string): SessionMeta | null {
  const stored = readJson(sessionPath(folder))
  const session = record(stored)
  if (session !== stored) return null
  return {
    title: onlyText(session.title),
    started_at: onlyText(session.started_at),
    ended_at: onlyText(session.ended_at),
    status: onlyText(session.status),
    ended_reason: onlyText(session.ended_reason),
    mode: onlyText(session.mode),
    kind: onlyText(session.kind),
    language: onlyText(session.language),
    also_spoken: texts(session.also_spoken),
    summary_language: onlyText(session.summary_language),
    wiki: onlyText(session.wiki),
    participants: texts(session.participants),
    has_dated_page: flag(session.has_dated_page),
  }
}

export function isRunning({ status, ended_at: endedAt }: SessionMeta): boolean {
  return isLive({ status, endedAt })
}

/**
 * Changes fields of a record and leaves all others as they are; a field that is undefined is removed. Errors are
 * sentences for the user.
 */
export function changeSession(folder: string, fields: Partial<SessionMeta>): void {
  const file = stateFile(
    () => sessionPath(folder),
    (stored) => stored,
  )
  file.change((session) => Object.assign(session, fields))
}

/**
 * Marks a running meeting as closed in its record. It ended with its last words: the computer may have been off since
 * then. Returns false when it was closed already or the record can't be changed.
 */
export function closeSessionOnDisk(id: string, reason: string): boolean {
  return changeSessionIf(id, isRunning, (folder) => ({
    status: 'closed',
    ended_at: new Date(lastWordsAt(folder)).toISOString(),
    ended_reason: reason,
  }))
}

function lastWordsAt(folder: string): number {
  const [file] = [transcriptPath(folder), sessionPath(folder)].filter((path) => existsSync(path))
  return Math.min(Date.now(), file ? statSync(file).mtimeMs : Number.POSITIVE_INFINITY)
}

/**
 * Marks a meeting as running again that was closed because the local service was lost: the local service has come back
 * and is still recording it.
 */
export function reopenSessionOnDisk(id: string): boolean {
  const wasLost = (session: SessionMeta) =>
    session.status === 'closed' && session.ended_reason === 'daemon_lost'
  return changeSessionIf(id, wasLost, () => ({
    status: 'recording',
    ended_at: undefined,
    ended_reason: undefined,
  }))
}

function changeSessionIf(
  id: string,
  condition: (session: SessionMeta) => boolean,
  fields: (folder: string) => Partial<SessionMeta>,
): boolean {
  try {
    const folder = folderForId(id)
    const session = readSession(folder)
    if (!session || !condition(session)) return false
    changeSession(folder, fields(folder))
    return true
  } catch {
    return false
  }
}

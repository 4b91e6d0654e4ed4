// Where the meetings lie, and the record that each of them keeps in `session.json`. The local service writes it while
// it records; the core changes single fields and leaves the others alone.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isLive } from '../../shared/meetings/meeting-status.ts'
import { flag, onlyText, record, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { readJson } from '../foundation/read-text.ts'
import { stateFile } from '../foundation/state-file.ts'

export function meetingsRoot(): string {
  return dataPath('data', 'note-taking')
}

/** An id becomes a path, and pages, links and the assistant can all name one. */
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

/** For changes: a file written for a deleted meeting would bring its folder back. */
export function existingFolder(id: string): string {
  const folder = folderForId(id)
  if (!hasSession(folder)) throw new Error('Meeting not found')
  return folder
}

/** The end of a folder's name while the import from the phone still fills it. */
export const UNFINISHED = '.mobile-sync'

/** The name of the meeting's own folder, which also names its page in the wiki. */
export function leafOf(id: string): string {
  return id.slice(id.indexOf('/') + 1)
}

/** What the core reads of `session.json`, under the names that the file gives it. */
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
  /** The name of its Knowledge page also says the day, since another meeting's page had the usual name. */
  has_dated_page?: boolean
}

function sessionPath(folder: string): string {
  return join(folder, 'session.json')
}

/** Also true of a damaged record. */
export function hasSession(folder: string): boolean {
  return existsSync(sessionPath(folder))
}

/** Null when the folder holds no readable record: then it is no meeting. */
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

/** Changes fields of a record and keeps all others; an undefined field goes. Throws a sentence for the user. */
export function changeSession(folder: string, fields: Partial<SessionMeta>): void {
  const file = stateFile(
    () => sessionPath(folder),
    (stored) => stored,
  )
  file.change((session) => Object.assign(session, fields))
}

/** Ends a running meeting's record. False when it had ended already or can't be changed. */
export function closeSessionOnDisk(id: string, reason: string): boolean {
  return changeSessionIf(id, isRunning, {
    status: 'closed',
    ended_at: new Date().toISOString(),
    ended_reason: reason,
  })
}

/** Takes back that the recording was lost with the local service: it has come back and still records. */
export function reopenSessionOnDisk(id: string): boolean {
  const wasLost = (session: SessionMeta) =>
    session.status === 'closed' && session.ended_reason === 'daemon_lost'
  return changeSessionIf(id, wasLost, { status: 'recording', ended_at: undefined, ended_reason: undefined })
}

function changeSessionIf(
  id: string,
  condition: (session: SessionMeta) => boolean,
  fields: Partial<SessionMeta>,
): boolean {
  try {
    const folder = folderForId(id)
    const session = readSession(folder)
    if (!session || !condition(session)) return false
    changeSession(folder, fields)
    return true
  } catch {
    return false
  }
}

// Knows which meeting the local service is recording. Its list of sessions is a little out of date: one that has just
// been started may be missing, and one that was just stopped may still be there.

import type { ActiveSession } from '../../shared/contract/recording.ts'
import { UNTITLED_MEETING } from '../../shared/meetings/meeting-titles.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { localServiceFetch } from './local-service.ts'

/** A session that was started counts as running for this long before the local service lists it. */
const START_GRACE_MS = 12_000
/** How long the local service may take to list a session again. */
const UNLISTED_MS = 3 * 60_000
const ANSWER_MAX_AGE_MS = 30_000

/** The session that `getActiveSessionOrThrow` returned last. */
let followedId: string | null = null
/** The session that was started last, until the local service lists it. */
let unlistedStart: { session: ActiveSession; at: number } | null = null
/** The sessions that are over, even if the local service still lists them. */
const ended = new Set<string>()
let latestAnswer = { ids: new Set<string>(), at: Number.NEGATIVE_INFINITY }
/** When each session was last listed. */
const listedAt = new Map<string, number>()

/** Returns the meeting that the local service is recording. Throws when it can't be asked. */
export async function getActiveSessionOrThrow(): Promise<ActiveSession | null> {
  const response = await localServiceFetch('/v1/note-taker/audio/active')
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`/audio/active HTTP ${response.status}`)
  }
  const sessions = list(record(await response.json()).sessions).map(readSession)
  markListed(sessions)
  const running = sessions.filter(({ id }) => !ended.has(id))
  // The local service may list several sessions, in any order. The one that was returned last is kept until it has
  // ended.
  const followed = running.find(({ id }) => id === followedId)
  const session = followed ?? justStarted() ?? running[0] ?? null
  followedId = session?.id ?? null
  return session
}

/**
 * Returns the meeting that the local service is recording. If it can't be asked, only a recording that has just been
 * started counts.
 */
export async function getActiveSession(): Promise<ActiveSession | null> {
  return getActiveSessionOrThrow().catch(justStarted)
}

export function markSessionStarted(
  started: Pick<ActiveSession, 'id' | 'title' | 'language' | 'systemAudioOk'>,
): void {
  ended.delete(started.id)
  unlistedStart = { session: { ...started, startedAt: new Date().toISOString() }, at: Date.now() }
  followedId = started.id
}

export function markSessionEnded(id: string): void {
  ended.add(id)
  if (unlistedStart?.session.id === id) unlistedStart = null
}

/**
 * To be called when the local service is given up on. A recording that has just been started then no longer counts,
 * until the local service lists it.
 */
export function markServiceLost(): void {
  unlistedStart = null
}

/** Returns whether the latest answer of the local service contained the session. */
export function isListed(id: string): boolean {
  return latestAnswer.ids.has(id)
}

/**
 * Returns false only when the local service has answered lately, but hasn't listed the session for minutes, and it wasn't
 * started just now.
 */
export function mayBeRecorded(id: string): boolean {
  if (justStarted()?.id === id) return true
  if (Date.now() - latestAnswer.at > ANSWER_MAX_AGE_MS) return true
  return Date.now() - (listedAt.get(id) ?? Number.NEGATIVE_INFINITY) < UNLISTED_MS
}

function markListed(sessions: ActiveSession[]): void {
  latestAnswer = { ids: new Set(sessions.map(({ id }) => id)), at: Date.now() }
  for (const id of latestAnswer.ids) listedAt.set(id, latestAnswer.at)
  if (unlistedStart && isListed(unlistedStart.session.id)) unlistedStart = null
}

function justStarted(): ActiveSession | null {
  if (!unlistedStart || Date.now() - unlistedStart.at >= START_GRACE_MS) return null
  return unlistedStart.session
}

function readSession(listed: unknown): ActiveSession {
  const { session_id, title, started_at, language, system_audio_ok } = record(listed)
  return {
    id: text(session_id),
    title: text(title) || UNTITLED_MEETING,
    ...(started_at ? { startedAt: text(started_at) } : {}),
    ...(language ? { language: text(language) } : {}),
    systemAudioOk: system_audio_ok !== false,
  }
}

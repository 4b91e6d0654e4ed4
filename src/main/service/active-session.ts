// What the local service records right now. Its list runs behind: a session that has just been started may be missing
// in it, and one that was just stopped may still be there.

import type { ActiveSession } from '../../shared/contract/recording.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { noteRunningWork } from '../foundation/running-work.ts'
import { daemonFetch } from './local-service.ts'

const START_GRACE_MS = 12_000

let unlistedStart: { session: ActiveSession; at: number } | null = null
const ended = new RecentIds()
let latestAnswer = { ids: new Set<string>(), at: Number.NEGATIVE_INFINITY }

/** The meeting that the local service records now. Throws when it can't be asked. */
export async function getActiveSessionOrThrow(): Promise<ActiveSession | null> {
  const response = await daemonFetch('/v1/note-taker/audio/active')
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`/audio/active HTTP ${response.status}`)
  }
  const sessions = list(record(await response.json()).sessions).map(readSession)
  latestAnswer = { ids: new Set(sessions.map(({ id }) => id)), at: Date.now() }
  const activeSession = sessions[0] && !ended.has(sessions[0].id) ? sessions[0] : null
  if (activeSession) unlistedStart = null
  noteRunningWork({ activeSession })
  return activeSession
}

/** The running meeting, or the one that has just been started; a service that can't be asked records nothing. */
export async function getActiveSession(): Promise<ActiveSession | null> {
  const listed = await getActiveSessionOrThrow().catch(() => null)
  return listed ?? justStarted()
}

/** The session that was started a moment ago, until the service lists it. */
export function justStarted(): ActiveSession | null {
  if (!unlistedStart || Date.now() - unlistedStart.at >= START_GRACE_MS) return null
  return unlistedStart.session
}

export function noteSessionStarted(started: Pick<ActiveSession, 'id' | 'title' | 'systemAudioOk'>): void {
  ended.delete(started.id)
  unlistedStart = { session: { ...started, startedAt: new Date().toISOString() }, at: Date.now() }
}

export function noteSessionEnded(id: string): void {
  ended.add(id)
  if (unlistedStart?.session.id === id) unlistedStart = null
}

/** All that the service listed in its latest answer. Before the first one the age is infinite: nothing is known. */
export function activeSessionsSnapshot(): { ids: Set<string>; ageMs: number } {
  return { ids: latestAnswer.ids, ageMs: Date.now() - latestAnswer.at }
}

function readSession(listed: unknown): ActiveSession {
  const { session_id, title, started_at, language, system_audio_ok } = record(listed)
  return {
    id: text(session_id),
    title: text(title) || 'Untitled meeting',
    ...(started_at ? { startedAt: text(started_at) } : {}),
    ...(language ? { language: text(language) } : {}),
    systemAudioOk: system_audio_ok !== false,
  }
}

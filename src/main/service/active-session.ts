import type { ActiveSession } from '../../shared/contract/recording.ts'
import { list, record, text } from '../../shared/untrusted.ts'
import { noteActiveSessions } from '../meetings/active-sessions.ts'
import { recorder } from '../recording/recorder.ts'
import { daemonFetch } from './local-service.ts'

/** The meeting that the local service records now. Throws when it can't be asked. */
export async function getActiveSessionOrThrow(): Promise<ActiveSession | null> {
  const response = await daemonFetch('/v1/note-taker/audio/active')
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`/audio/active HTTP ${response.status}`)
  }
  const sessions = list(record(await response.json()).sessions).map(record)
  noteActiveSessions(sessions.map(({ session_id }) => text(session_id)))
  return sessions[0] ? readSession(sessions[0]) : null
}

/** The running meeting, or the one that has just been started; a service that can't be asked records nothing. */
export async function getActiveSession(): Promise<ActiveSession | null> {
  const listed = await getActiveSessionOrThrow().catch(() => null)
  return listed ?? justStarted()
}

const START_GRACE_MS = 12_000

/** The session that was started a moment ago, until the service lists it. */
export function justStarted(): ActiveSession | null {
  const { pendingStart } = recorder
  if (!pendingStart || Date.now() - pendingStart.at >= START_GRACE_MS) return null
  const { id, title, at, systemAudioOk } = pendingStart
  return { id, title, startedAt: new Date(at).toISOString(), systemAudioOk }
}

function readSession(listed: Record<string, unknown>): ActiveSession {
  const { session_id, title, started_at, language, system_audio_ok } = listed
  return {
    id: text(session_id),
    title: text(title) || 'Untitled meeting',
    ...(started_at ? { startedAt: text(started_at) } : {}),
    ...(language ? { language: text(language) } : {}),
    systemAudioOk: system_audio_ok !== false,
  }
}

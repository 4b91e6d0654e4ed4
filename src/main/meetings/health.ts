// Stores and reads what went wrong while a meeting was being recorded.

import { join } from 'node:path'
import type { MeetingHealth } from '../../shared/contract/meetings.ts'
import { isAutoSilenceEnd, isBrokenEnd } from '../../shared/meetings/meeting-status.ts'
import { number, onlyText } from '../../shared/untrusted.ts'
import { type StateFile, stateFile } from '../foundation/state-file.ts'
import { existingFolder, type SessionMeta } from './meeting-folders.ts'

export interface RecordingHealthRecord {
  micOk?: boolean
  systemAudioOk?: boolean
  noAudio?: boolean
  /** How often the transcript stopped growing for a while. */
  stalls?: number
  /** How often the local service stopped answering. */
  daemonLost?: number
  endedUnexpectedly?: true
  endedAt?: string
}

export function storeHealth(id: string, health: RecordingHealthRecord): void {
  healthIn(existingFolder(id)).write({ ...health })
}

/** Adds that the recording broke off to what is stored. */
export function storeBrokenEnd(id: string, endedAt: string | undefined): void {
  healthIn(existingFolder(id)).change((health) => Object.assign(health, { endedUnexpectedly: true, endedAt }))
}

/** Returns null when nothing went wrong. */
export function readMeetingHealth(folder: string, session: SessionMeta): MeetingHealth | null {
  const seen = healthIn(folder).read()
  const health = {
    micOnly: seen.systemAudioOk === false,
    noMic: seen.micOk === false,
    stalls: number(seen.stalls),
    endedUnexpectedly: seen.endedUnexpectedly === true || isBrokenEnd(session.ended_reason),
    autoEnded: isAutoSilenceEnd(session.ended_reason),
    noAudio: seen.noAudio === true,
  }
  const hadTrouble = Object.values(health).some(Boolean)
  return hadTrouble ? { ...health, endedAt: onlyText(seen.endedAt) } : null
}

function healthIn(folder: string): StateFile<Record<string, unknown>> {
  return stateFile(
    () => join(folder, 'health.json'),
    (stored) => stored,
  )
}

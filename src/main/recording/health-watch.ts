// Watches whether the running recording hears anything, and stores the problems that it had in the meeting's folder.

import type { ActiveSession, RecordingHealthFlags, RecordingNotice } from '../../shared/contract/recording.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { type RecordingHealthRecord, storeHealth } from '../meetings/health.ts'
import { perRecording, type Recording } from './recorder.ts'
import { tellAboutRecording } from './recording-notices.ts'

interface HealthWatch {
  firstSeenAt: number
  segmentCount: number
  /** When the number of segments last changed. */
  lastSegmentAt: number
  flags: RecordingHealthFlags
  record: RecordingHealthRecord
  /** The keys of the notices that the user has had about this recording. */
  toldKeys: Set<string>
}

const NO_AUDIO_AFTER_MS = 25_000
const NO_AUDIO_NOTIFY_MS = 75_000
const STALL_AFTER_MS = 90_000

export const healthOf = perRecording(({ startedAt = '' }): HealthWatch => {
  const begin = Date.parse(startedAt)
  return {
    firstSeenAt: Math.min(Number.isNaN(begin) ? Date.now() : begin, Date.now()),
    segmentCount: 0,
    lastSegmentAt: Date.now(),
    flags: { noAudio: false, stalled: false, daemonLost: false },
    record: {},
    toldKeys: new Set(),
  }
})

/** Checks the running recording and its transcript, and returns what is wrong. Every poll calls this. */
export function watchHealth(
  recording: Recording,
  { micOk, systemAudioOk }: ActiveSession,
  segmentCount: number,
): RecordingHealthFlags {
  const now = Date.now()
  const watch = healthOf(recording)
  if (segmentCount !== watch.segmentCount) {
    watch.segmentCount = segmentCount
    watch.lastSegmentAt = now
  }

  const unheardMs = segmentCount === 0 ? now - watch.firstSeenAt : 0
  const noAudio = unheardMs > NO_AUDIO_AFTER_MS
  const stalled = segmentCount > 0 && now - watch.lastSegmentAt > STALL_AFTER_MS
  const isNewStall = stalled && !watch.flags.stalled

  updateHealthRecord(recording, {
    ...(micOk !== undefined && { micOk }),
    systemAudioOk,
    noAudio: noAudio || (watch.record.noAudio === true && segmentCount === 0),
    ...(isNewStall && { stalls: (watch.record.stalls ?? 0) + 1 }),
  })
  if (unheardMs > NO_AUDIO_NOTIFY_MS)
    tellUserOnce(recording, 'no-audio', { text: TEXTS[resolveUiLanguage()].noAudio })
  if (stalled) tellUserOnce(recording, 'stalled', { text: TEXTS[resolveUiLanguage()].stalled })
  watch.flags = { noAudio, stalled, daemonLost: false }
  return watch.flags
}

const TEXTS = {
  en: {
    noAudio:
      "No audio is coming through yet — check the meeting volume, mic and system-audio permissions, and that you're online.",
    stalled:
      'No new captions for a while — the room may be quiet, or transcription lost its connection. Everything so far is saved.',
  },
  zh: {
    noAudio: '还没听到声音——检查会议音量、麦克风和系统录音权限，以及网络。',
    stalled: '有一会儿没有新的转写了——可能没人说话，也可能转写断线了。已有的内容都已保存。',
  },
}

/** Records that the local service doesn't answer any more, and returns what is wrong now. */
export function markServiceAway(recording: Recording): RecordingHealthFlags {
  const watch = healthOf(recording)
  watch.flags = { ...watch.flags, daemonLost: true }
  updateHealthRecord(recording, { daemonLost: (watch.record.daemonLost ?? 0) + 1 })
  return watch.flags
}

/** Adds changes to the health record, and stores it when it differs. */
export function updateHealthRecord(recording: Recording, changes: RecordingHealthRecord): void {
  const watch = healthOf(recording)
  const record = { ...watch.record, ...changes }
  if (JSON.stringify(record) === JSON.stringify(watch.record)) return
  watch.record = record
  try {
    storeHealth(recording.id, record)
  } catch {
    // The recording matters more than the record of its problems, so it goes on.
  }
}

/** Tells the user something about a recording, once for each key. */
export function tellUserOnce(
  recording: Recording,
  key: string,
  notice: RecordingNotice,
  tell = tellAboutRecording,
): void {
  const { toldKeys } = healthOf(recording)
  if (toldKeys.has(key)) return
  toldKeys.add(key)
  tell(notice)
}

// Follows who speaks in the running meeting. Every poll of the recording calls this.

import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import type { ActiveSession } from '../../../shared/contract/recording.ts'
import { isMonoTranscript } from '../../../shared/languages.ts'
import { readSetting } from '../../foundation/settings.ts'
import { accountDisplayName } from '../../gateway/gateway.ts'
import { storedSpeakers, storeSpeakers } from '../../meetings/speakers/shown-names.ts'
import { readSegments } from '../live-transcript.ts'
import type { Recording } from '../recorder.ts'
import { forgetMeetingApps, meetingApps } from './meeting-apps.ts'
import { type NamedMeeting, nameLines, unnamedMeeting } from './name-speakers.ts'
import { isMonitorFailing, isMonitorRunning, keepMonitorRunning, stopMonitor } from './speaker-monitor.ts'

interface TrackedMeeting extends NamedMeeting {
  recording: Recording
  accountName: string
  /** Whether names have changed since they were last stored. */
  isDirty: boolean
}

let tracked: TrackedMeeting | null = null

/** Follows the speakers of this recording until it ends, if the user wants their names. */
export function trackSpeakers(
  recording: Recording,
  { startedAt = '', language, systemAudioOk }: ActiveSession,
): void {
  if (!readSetting('whoIsSpeaking').enabled) {
    leave()
    return
  }
  tracked ??= begin(recording)
  tracked.startedAt = Date.parse(startedAt)
  tracked.isMono = isMonoTranscript(language)
  tracked.isMicOnly = systemAudioOk === false
  keepMonitorRunning()
}

/** Whether names are missing because the helper program that finds them doesn't work. */
export function areNamesMissing(): boolean {
  return tracked !== null && isMonitorFailing()
}

/** Returns the recording whose speakers are being followed. */
export function trackedRecording(): Recording | null {
  return tracked?.recording ?? null
}

function begin(recording: Recording): TrackedMeeting {
  // A diagnosis before the meeting may have left something.
  startAfresh()
  const meeting: TrackedMeeting = {
    ...unnamedMeeting(Number.NaN),
    recording,
    accountName: '',
    isDirty: false,
  }
  // Names that were found before a restart of the application stay.
  for (const [time, name] of storedSpeakers(recording.id))
    meeting.names.set(time, { name, isFarSide: true, at: 0, by: 'file' })
  void accountDisplayName().then((name) => {
    meeting.accountName = name
  })
  recording.ended.on(leave)
  return meeting
}

function leave(): void {
  if (!tracked) return
  // The local service writes the last lines only when the recording stops.
  nameSpeakers(readSegments(tracked.recording.id))
  logCoverage(tracked)
  tracked = null
  startAfresh()
}

/** Forgets whom the helper program saw: that says nothing about another meeting. */
function startAfresh(): void {
  stopMonitor()
  forgetMeetingApps()
}

/** Finds out who said the new lines of the followed meeting, and stores the names in its folder. */
export function nameSpeakers(segments: TranscriptSegment[]): void {
  if (!tracked) return
  const { marks, unwatched, participants, selfName } = meetingApps()
  const names = [readSetting('whoIsSpeaking').selfName, selfName, tracked.accountName]
  const selfNames = [...new Set(names)].filter((name) => name)
  const sight = { marks, unwatched, participants, selfNames, isWatching: isMonitorRunning() }
  tracked.isDirty = nameLines(tracked, segments, sight) || tracked.isDirty
  if (!tracked.isDirty) return
  try {
    storeSpeakers(tracked.recording.id, tracked.names, selfNames)
    tracked.isDirty = false
  } catch {
    // The next poll tries again.
  }
}

function logCoverage({ recording, names, lines, doubted }: TrackedMeeting): void {
  if (lines.size === 0) return
  const percent = (count: number) => `${Math.round((count / lines.size) * 100)}%`
  const given = (...ways: string[]) => [...names.values()].filter(({ by }) => ways.includes(by)).length
  console.log(
    `[activeSpeaker] coverage ${recording.id}: ${percent(given('mark', 'elimination', 'self'))} of ${lines.size} lines named (markers ${percent(given('mark'))}, 1:1 fallback ${percent(given('elimination'))}, own ${percent(given('self'))}; own tile doubted on ${doubted.size} far-side lines)`,
  )
}

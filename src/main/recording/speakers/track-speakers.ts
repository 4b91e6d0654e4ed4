// Follows who speaks in the running meeting. Every poll of the recording calls this.

import type { TranscriptSegment } from '../../../shared/contract/meetings.ts'
import type { ActiveSession } from '../../../shared/contract/recording.ts'
import { isMonoTranscript } from '../../../shared/languages.ts'
import { getSelfName, getWhoIsSpeakingSettings } from '../../foundation/settings.ts'
import { accountDisplayName } from '../../gateway/gateway.ts'
import { storedSpeakers, storeSpeakers } from '../../meetings/speakers/shown-names.ts'
import { readSegments } from '../live-transcript.ts'
import { forgetMeetingApps, meetingApps } from './meeting-apps.ts'
import { type NamedMeeting, nameLines, unnamedMeeting } from './name-speakers.ts'
import { followSharing, tellSharing } from './screen-sharing.ts'
import { isMonitorFailing, isMonitorRunning, keepMonitorRunning, stopMonitor } from './speaker-monitor.ts'

interface TrackedMeeting extends NamedMeeting {
  id: string
  accountName: string
  /** Whether names have changed since they were last stored. */
  isDirty: boolean
}

let tracked: TrackedMeeting | null = null

/**
 * Follows the speakers of this session, if the user wants their names. Without a session, or with another one, stops
 * following the last.
 */
export function trackSpeakers(session: ActiveSession | null): void {
  if (!session || !getWhoIsSpeakingSettings().enabled) {
    if (tracked) leave(tracked)
    return
  }
  if (tracked?.id !== session.id) {
    if (tracked) leave(tracked)
    tracked = begin(session.id)
  }
  const { startedAt = '', language, systemAudioOk } = session
  tracked.startedAt = Date.parse(startedAt)
  tracked.isMono = isMonoTranscript(language)
  tracked.isMicOnly = systemAudioOk === false
  keepMonitorRunning()
  tellSharing()
}

/** Whether names are missing because the helper program that finds them doesn't work. */
export function areNamesMissing(): boolean {
  return tracked !== null && isMonitorFailing()
}

export function isTracking(): boolean {
  return tracked !== null
}

function begin(id: string): TrackedMeeting {
  // A diagnosis before the meeting may have left something.
  startAfresh()
  const meeting: TrackedMeeting = {
    ...unnamedMeeting(Number.NaN),
    id,
    accountName: '',
    isDirty: false,
  }
  // Names that were found before a restart of the application stay.
  for (const [time, name] of storedSpeakers(id))
    meeting.names.set(time, { name, isFarSide: true, at: 0, by: 'file' })
  void accountDisplayName().then((name) => {
    meeting.accountName = name
  })
  followSharing(id)
  return meeting
}

function leave(meeting: TrackedMeeting): void {
  // The local service writes the last lines only when the recording stops.
  nameSpeakers(readSegments(meeting.id))
  logCoverage(meeting)
  tracked = null
  followSharing(null)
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
  const selfNames = [...new Set([getSelfName(), selfName, tracked.accountName])].filter((name) => name)
  const sight = { marks, unwatched, participants, selfNames, isWatching: isMonitorRunning() }
  tracked.isDirty = nameLines(tracked, segments, sight) || tracked.isDirty
  if (!tracked.isDirty) return
  try {
    storeSpeakers(tracked.id, tracked.names, selfNames)
    tracked.isDirty = false
  } catch {
    // The next poll tries again.
  }
}

function logCoverage({ id, names, lines, doubted }: TrackedMeeting): void {
  if (lines.size === 0) return
  const percent = (count: number) => `${Math.round((count / lines.size) * 100)}%`
  const given = (...ways: string[]) => [...names.values()].filter(({ by }) => ways.includes(by)).length
  console.log(
    `[activeSpeaker] coverage ${id}: ${percent(given('mark', 'elimination', 'self'))} of ${lines.size} lines named (markers ${percent(given('mark'))}, 1:1 fallback ${percent(given('elimination'))}, own ${percent(given('self'))}; own tile doubted on ${doubted.size} far-side lines)`,
  )
}

// Asks the local service once what is being recorded, checks how the recording is going, and tells the windows what has
// changed. After the answer has arrived nothing here awaits anything, so that no start or stop can come in between.

import { desktop } from '../../platform/desktop.ts'
import type { ActiveSession, RecordingUpdate } from '../../shared/contract/recording.ts'
import { SERVICE_STATES } from '../../shared/service-state.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { makeRoomForPage } from '../meetings/meeting-page.ts'
import { applySpeakerNames } from '../meetings/speakers/speaker-names.ts'
import { getActiveSessionOrThrow, markServiceLost } from '../service/active-session.ts'
import { resumePendingSummaries } from '../summaries/catch-up.ts'
import { showLiveWindow } from '../windows/live-window.ts'
import { hidePopover } from '../windows/popover.ts'
import { pushToAll } from '../windows/push.ts'
import { maybeAutoTitle } from './auto-title.ts'
import { broadcast, broadcastIfChanged, forceNextBroadcast, getLastBroadcast } from './broadcast.ts'
import { dropExternalNotice, showExternalStartNotice } from './consent-notice.ts'
import { dropAllDocs } from './document-index.ts'
import {
  currentHealthWatch,
  dropHealthWatch,
  tellUserOnce,
  updateHealthRecord,
  watchHealth,
} from './health-watch.ts'
import { stopLiveEvents, syncLiveEvents } from './live-events.ts'
import { readSegments } from './live-transcript.ts'
import { microphoneOf } from './microphone.ts'
import { notifyBySystem } from './notices.ts'
import { dismissFailedStart, forgetPendingStart, pendingStart } from './pending-start.ts'
import { recorder } from './recorder.ts'
import { autoStartScreenText, endOtherReadings } from './screen/screen-reader.ts'
import { watchSilence } from './silence-watch.ts'
import { areNamesMissing, nameSpeakers, trackSpeakers } from './speakers/track-speakers.ts'
import { endedBeforeListed, handleUnexpectedEnd, reopenIfStillRunning } from './unexpected-end.ts'

/** Unanswered polls in a row after which the local service counts as away. One alone may be chance. */
const AWAY_AFTER_MISSES = 2
const LOST_AFTER_MISSES = 4
const GIVE_UP_AFTER_MISSES = LOST_AFTER_MISSES + 20
/**
 * When the local service is back, it needs a moment to list what it is still recording. Only then is it clear which
 * meetings have ended and need their summary.
 */
const CATCH_UP_MS = 15_000

/** Polls in a row that the local service has not answered. */
let missedPolls = 0
/**
 * Whether a poll has been answered since the application started: recordings that show up later have begun later, too.
 */
let pollBaselineTaken = false
let lastShownSessionId: string | null = null
let letSleep: (() => void) | null = null

/** Recordings started by another program that the user has been told about. */
const announced = new RecentIds()

export async function pollOnce(): Promise<void> {
  let running: ActiveSession | null
  try {
    running = await getActiveSessionOrThrow()
  } catch {
    countMissedPoll()
    return
  }
  resetMissedPolls()
  const { state, segments } = updateFor(running)
  const { session } = state
  if (session) showSession(session)
  else forgetShownSession()
  pollBaselineTaken = true
  recorder.updateFromPoll(session)
  endOtherReadings(session?.id)
  keepAwakeWhile(state.recording)

  const silenceWrapAt = watchSilence(session, `${segments.length} ${segments.at(-1)?.text}`)
  if (session && silenceWrapAt !== undefined) session.silenceWrapAt = silenceWrapAt
  if (broadcastIfChanged({ state, segments }) && session) void maybeAutoTitle(session, segments)
}

function updateFor(running: ActiveSession | null): RecordingUpdate {
  if (running && !endedBeforeListed(running.id)) return updateWhileRecording(running)

  const starting = pendingStart()
  stopLiveEvents()
  trackSpeakers(null)
  if (runningWork.isRecording) {
    handleUnexpectedEnd()
    dropAllDocs()
  }
  dropHealthWatch()
  return { state: { recording: false, ...(starting && { starting }) }, segments: [] }
}

function updateWhileRecording(running: ActiveSession): RecordingUpdate {
  forgetPendingStart()
  // Another recording may have ended, and this one begun, since the last poll.
  if (currentHealthWatch()?.sessionId !== running.id) handleUnexpectedEnd()
  syncLiveEvents(running.id)
  const session = { ...running, ...microphoneOf(running.id) }
  trackSpeakers(session)
  const heard = readSegments(session.id)
  nameSpeakers(heard)
  const segments = applySpeakerNames(folderForId(session.id), heard)
  const health = watchHealth(session, segments.length)
  const namesMissing = areNamesMissing()
  return {
    state: { recording: true, session: { ...session, health, ...(namesMissing && { namesMissing }) } },
    segments,
  }
}

function showSession({ id, title }: ActiveSession): void {
  reopenIfStillRunning(id)
  if (id === lastShownSessionId) return
  forgetShownSession()
  hidePopover()
  showLiveWindow(null, { focus: false })
  lastShownSessionId = id
  makeRoomForPage(id)
  if (recorder.claimLateStart(id, title)) {
    console.log(`[recording] late start registered by the daemon — claimed as our own: ${id}`)
    void autoStartScreenText(id)
  }
  const isFromElsewhere = pollBaselineTaken && !recorder.isStartedHere(id) && !runningWork.isStartInFlight
  if (!isFromElsewhere || announced.has(id)) return
  announced.add(id)
  showExternalStartNotice(id, title)
}

function forgetShownSession(): void {
  if (lastShownSessionId) dropExternalNotice(lastShownSessionId)
  lastShownSessionId = null
}

function resetMissedPolls(): void {
  const watch = currentHealthWatch()
  if (missedPolls >= LOST_AFTER_MISSES && watch?.flags.daemonLost) {
    watch.flags.daemonLost = false
    forceNextBroadcast()
  }
  if (missedPolls >= AWAY_AFTER_MISSES) catchUp()
  missedPolls = 0
}

/** Tries again what failed while the local service was away. */
function catchUp(): void {
  pushToAll('connections-changed')
  dismissFailedStart()
  setTimeout(resumePendingSummaries, CATCH_UP_MS).unref()
}

function countMissedPoll(): void {
  missedPolls += 1
  if (missedPolls === AWAY_AFTER_MISSES) pushToAll('connections-changed')
  if (!runningWork.isRecording) return
  if (missedPolls === LOST_AFTER_MISSES) showServiceLost()
  if (missedPolls >= GIVE_UP_AFTER_MISSES) giveUpOnService()
}

function showServiceLost(): void {
  const watch = currentHealthWatch()
  const last = getLastBroadcast()
  if (!watch || !last?.state.session) return
  watch.flags = { ...watch.flags, daemonLost: true }
  updateHealthRecord(watch, { daemonLost: (watch.record.daemonLost ?? 0) + 1 })
  const session = { ...last.state.session, health: watch.flags }
  broadcast({ state: { recording: true, session }, segments: last.segments })
  tellUserOnce(watch, 'daemon-lost', { text: SERVICE_STATES.lost[resolveUiLanguage()] }, notifyBySystem)
}

function giveUpOnService(): void {
  console.warn('[recording] daemon unreachable for ~30 s while recording — treating the session as ended')
  handleUnexpectedEnd('daemon_lost')
  dropAllDocs()
  trackSpeakers(null)
  markServiceLost()
  recorder.updateFromPoll(undefined)
  keepAwakeWhile(false)
  forgetShownSession()
  broadcast({ state: { recording: false }, segments: [] })
}

function keepAwakeWhile(isRecording: boolean): void {
  if (isRecording === (letSleep !== null)) return
  if (isRecording) {
    letSleep = desktop.power.keepAwake()
    return
  }
  letSleep?.()
  letSleep = null
}

// Asks the local service once what is being recorded, checks how the recording is going, and tells the windows what has
// changed. After the answer has arrived nothing here awaits anything, so that no start or stop can come in between.

import { desktop } from '../../platform/desktop.ts'
import type { ActiveSession } from '../../shared/contract/recording.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { makeRoomForPage } from '../meetings/meeting-page.ts'
import { applySpeakerNames } from '../meetings/speakers/speaker-names.ts'
import { getActiveSessionOrThrow } from '../service/active-session.ts'
import { resumePendingSummaries } from '../summaries/catch-up.ts'
import { showLiveWindow } from '../windows/live-window.ts'
import { hidePopover } from '../windows/popover.ts'
import { pushToAll } from '../windows/push.ts'
import { maybeAutoTitle } from './auto-title.ts'
import { broadcast, broadcastIfChanged, getLastBroadcast } from './broadcast.ts'
import { dropExternalNotice, showExternalStartNotice } from './consent-notice.ts'
import { dropDocs } from './document-index.ts'
import { markServiceAway, tellUserOnce, watchHealth } from './health-watch.ts'
import { keepLiveEvents } from './live-events.ts'
import { readSegments } from './live-transcript.ts'
import { microphoneOf } from './microphone.ts'
import { dismissFailedStart, forgetPendingStart, pendingStart } from './pending-start.ts'
import { perRecording, type Recording, recorder } from './recorder.ts'
import { notifyBySystem } from './recording-notices.ts'
import { autoStartScreenText, resumeScreenText } from './screen/screen-reader.ts'
import { watchSilence } from './silence-watch.ts'
import { tellSharing } from './speakers/screen-sharing.ts'
import { areNamesMissing, nameSpeakers, trackSpeakers } from './speakers/track-speakers.ts'
import { endedBeforeListed, explainEnd, reopenIfClosed } from './unexpected-end.ts'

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

export async function pollOnce(): Promise<void> {
  let running: ActiveSession | null
  try {
    running = await getActiveSessionOrThrow()
  } catch {
    countMissedPoll()
    return
  }
  if (missedPolls >= AWAY_AFTER_MISSES) catchUp()
  missedPolls = 0
  if (running && !endedBeforeListed(running.id)) showRecording(running)
  else showNoRecording()
  pollBaselineTaken = true
}

function showNoRecording(): void {
  const starting = pendingStart()
  recorder.leave()
  broadcastIfChanged({ state: { recording: false, ...(starting && { starting }) }, segments: [] })
}

function showRecording(running: ActiveSession): void {
  forgetPendingStart()
  const recording = recorder.follow(running)
  greet(recording)
  keepLiveEvents(recording)
  const session = { ...running, title: recording.title, ...microphoneOf(recording) }
  trackSpeakers(recording, session)
  tellSharing()
  const heard = readSegments(session.id)
  nameSpeakers(heard)
  const segments = applySpeakerNames(folderForId(session.id), heard)
  const health = watchHealth(recording, session, segments.length)
  const silenceWrapAt = watchSilence(recording, `${segments.length} ${segments.at(-1)?.text}`)
  const shown = {
    ...session,
    health,
    ...(areNamesMissing() && { namesMissing: true }),
    ...(silenceWrapAt !== undefined && { silenceWrapAt }),
  }
  if (broadcastIfChanged({ state: { recording: true, session: shown }, segments }))
    void maybeAutoTitle(recording, segments)
}

/** Does what follows once a recording is running, whoever has started it. */
const greet = perRecording((recording) => {
  const { id, title, ended, wasSeenRunning } = recording
  recording.wasSeenRunning = true
  reopenIfClosed(id)
  ended.on((knownReason) => explainEnd(recording, knownReason))
  ended.on(desktop.power.keepAwake())
  ended.on(dropDocs)
  hidePopover()
  showLiveWindow(null, { focus: false })
  makeRoomForPage(id)
  void resumeScreenText(id)
  if (recorder.claimLateStart(recording)) {
    console.log(`[recording] late start registered by the daemon — claimed as our own: ${id}`)
    void autoStartScreenText(id)
  }
  const isFromElsewhere = pollBaselineTaken && !recording.isStartedHere && !runningWork.isStartInFlight
  if (isFromElsewhere && !wasSeenRunning) {
    showExternalStartNotice(id, title)
    ended.on(() => dropExternalNotice(id))
  }
})

/** Tries again what failed while the local service was away. */
function catchUp(): void {
  pushToAll('connections-changed')
  dismissFailedStart()
  setTimeout(resumePendingSummaries, CATCH_UP_MS).unref()
}

function countMissedPoll(): void {
  missedPolls += 1
  if (missedPolls === AWAY_AFTER_MISSES) pushToAll('connections-changed')
  const recording = recorder.current()
  if (!recording) return
  if (missedPolls === LOST_AFTER_MISSES) showServiceLost(recording)
  if (missedPolls >= GIVE_UP_AFTER_MISSES) giveUpOnService()
}

const LOST: Texts = {
  en: "Ombrel's recorder stopped responding — the recording may have ended. Open the live window to check; anything captured so far is saved.",
  zh: 'Ombrel 的录音程序没有回应——录音可能已经停了。请打开会议窗口看一下；已经录到的内容都已保存。',
}

function showServiceLost(recording: Recording): void {
  const last = getLastBroadcast()
  if (!last?.state.session) return
  const session = { ...last.state.session, health: markServiceAway(recording) }
  broadcast({ state: { recording: true, session }, segments: last.segments })
  tellUserOnce(recording, 'daemon-lost', { text: LOST[resolveUiLanguage()] }, notifyBySystem)
}

function giveUpOnService(): void {
  console.warn('[recording] daemon unreachable for ~30 s while recording — treating the session as ended')
  recorder.giveUp()
  broadcast({ state: { recording: false }, segments: [] })
}

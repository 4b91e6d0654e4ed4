// One look at the local service: what is being recorded, how it goes, and what the windows have to know of it. After the
// service's answer everything happens at once, so that no start or stop can come in between.

import { desktop } from '../../platform/desktop.ts'
import type { ActiveSession, RecordingUpdate } from '../../shared/contract/recording.ts'
import { SERVICE_LOST } from '../../shared/service-state.ts'
import { RecentIds } from '../foundation/recent-ids.ts'
import { runningWork } from '../foundation/running-work.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { makeRoomForPage } from '../meetings/snapshot-page.ts'
import { applySpeakerNames } from '../meetings/speakers/speaker-names.ts'
import { resumePendingSummaries } from '../minutes/catch-up.ts'
import { getActiveSessionOrThrow, markServiceLost } from '../service/active-session.ts'
import { showLiveWindow } from '../windows/live-window.ts'
import { hidePopover } from '../windows/popover.ts'
import { pushToAll } from '../windows/push.ts'
import { maybeAutoTitle } from './auto-title.ts'
import { broadcast, broadcastIfChanged, forgetSignature, getLastBroadcast } from './broadcast.ts'
import { dropExternalNotice, showExternalStartNotice } from './consent-notice.ts'
import { dropAllDocs } from './document-index.ts'
import {
  currentHealthWatch,
  dropHealthWatch,
  keepRecord,
  noticeRecording,
  watchHealth,
} from './health-watch.ts'
import { stopLiveEvents, syncLiveEvents } from './live-events.ts'
import { readSegments } from './live-transcript.ts'
import { microphoneOf } from './microphone.ts'
import { tellOutside } from './notices.ts'
import { recorder } from './recorder.ts'
import { autoStartScreenText, keepReadingOnly } from './screen/screen-reader.ts'
import { watchSilence } from './silence-watch.ts'
import { areNamesMissing, nameSpeakers, trackSpeakers } from './speakers/track-speakers.ts'
import { dismissFailedStart, forgetStartShell, startingShell } from './start-shell.ts'
import { endedBeforeListed, handleUnexpectedEnd, withdrawLoss } from './unexpected-end.ts'

/** One missing answer is no loss. */
const DAEMON_AWAY_TICKS = 2
const DAEMON_LOST_TICKS = 4
const DAEMON_GONE_TICKS = DAEMON_LOST_TICKS + 20
/** A service that is back has listed by then what it still records: minutes are for meetings that have ended. */
const CATCH_UP_MS = 15_000

/** Polls in a row that the service did not answer. */
let daemonMisses = 0
/** A poll has succeeded since start-up: what shows up from now on began meanwhile. */
let pollBaselineTaken = false
let lastShownSessionId: string | null = null
let letSleep: (() => void) | null = null

/** Sessions that the user was told about because something else started them. */
const externalNoticed = new RecentIds()

export async function pollOnce(): Promise<void> {
  let running: ActiveSession | null
  try {
    running = await getActiveSessionOrThrow()
  } catch {
    countMiss()
    return
  }
  endMisses()
  const { state, segments } = look(running)
  const { session } = state
  if (session) showSession(session)
  else forgetShownSession()
  pollBaselineTaken = true
  recorder.see(session)
  keepReadingOnly(session?.id)
  keepAwakeWhile(state.recording)

  const silenceWrapAt = watchSilence(session, `${segments.length} ${segments.at(-1)?.text}`)
  if (session && silenceWrapAt !== undefined) session.silenceWrapAt = silenceWrapAt
  if (broadcastIfChanged({ state, segments }) && session) void maybeAutoTitle(session, segments)
}

function look(running: ActiveSession | null): RecordingUpdate {
  if (running && !endedBeforeListed(running.id)) return follow(running)

  const starting = startingShell()
  stopLiveEvents()
  trackSpeakers(null)
  if (runningWork.isRecording) {
    handleUnexpectedEnd()
    dropAllDocs()
  }
  dropHealthWatch()
  return { state: { recording: false, ...(starting && { starting }) }, segments: [] }
}

function follow(running: ActiveSession): RecordingUpdate {
  forgetStartShell()
  // The watched session may have ended and this one begun since the last look.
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
  withdrawLoss(id)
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
  if (!isFromElsewhere || externalNoticed.has(id)) return
  externalNoticed.add(id)
  showExternalStartNotice(id, title)
}

function forgetShownSession(): void {
  if (lastShownSessionId) dropExternalNotice(lastShownSessionId)
  lastShownSessionId = null
}

function endMisses(): void {
  const watch = currentHealthWatch()
  if (daemonMisses >= DAEMON_LOST_TICKS && watch?.flags.daemonLost) {
    watch.flags.daemonLost = false
    forgetSignature()
  }
  if (daemonMisses >= DAEMON_AWAY_TICKS) catchUp()
  daemonMisses = 0
}

/** What failed for want of the service works again. */
function catchUp(): void {
  pushToAll('connections-changed')
  dismissFailedStart()
  setTimeout(resumePendingSummaries, CATCH_UP_MS).unref()
}

function countMiss(): void {
  daemonMisses += 1
  if (daemonMisses === DAEMON_AWAY_TICKS) pushToAll('connections-changed')
  if (!runningWork.isRecording) return
  if (daemonMisses === DAEMON_LOST_TICKS) showLoss()
  if (daemonMisses >= DAEMON_GONE_TICKS) giveUpOnDaemon()
}

function showLoss(): void {
  const watch = currentHealthWatch()
  const last = getLastBroadcast()
  if (!watch || !last?.state.session) return
  watch.flags = { ...watch.flags, daemonLost: true }
  keepRecord(watch, { daemonLost: (watch.record.daemonLost ?? 0) + 1 })
  const session = { ...last.state.session, health: watch.flags }
  broadcast({ state: { recording: true, session }, segments: last.segments })
  noticeRecording(watch, 'daemon-lost', { text: SERVICE_LOST }, tellOutside)
}

function giveUpOnDaemon(): void {
  console.warn('[recording] daemon unreachable for ~30 s while recording — treating the session as ended')
  handleUnexpectedEnd('daemon_lost')
  dropAllDocs()
  trackSpeakers(null)
  markServiceLost()
  recorder.see(undefined)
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

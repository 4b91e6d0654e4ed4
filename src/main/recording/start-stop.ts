// Starts and stops recordings. The local service captures and transcribes the sound; this file does what belongs to the
// desktop around it, in the order that its functions show: consent, windows, permissions, calendar, summary.

import type { RecordingSource, RecordingStartOptions } from '../../shared/contract/recording.ts'
import { type Texts, textIn } from '../../shared/interface-language.ts'
import { UNTITLED_MEETING } from '../../shared/meetings/meeting-titles.ts'
import { START_CANCELLED_PREFIX } from '../../shared/meetings/start-cancelled.ts'
import { findEventOfRecording } from '../calendar/event-of-recording.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { ACCOUNT_CHANGES, isAccountLeaving, runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { reportError } from '../gateway/error-reports.ts'
import { isOnlineQuick, probeGateway } from '../gateway/online.ts'
import { assertSafeId, closeSessionOnDisk } from '../meetings/meeting-folders.ts'
import { deleteMeeting } from '../meetings/meeting-store.ts'
import { storeMeetingType } from '../meetings/meeting-type.ts'
import { recordActivity, saveMeetingSetup } from '../memory/learning/habits.ts'
import { reopenHelperStream } from '../service/audio-helper.ts'
import { localServiceFetch } from '../service/local-service.ts'
import { sessionPath } from '../service/session-path.ts'
import { getServiceStatus } from '../service/supervision/supervision.ts'
import { closeCards, isOfferToRecord } from '../windows/banner-window.ts'
import { showLiveWindow } from '../windows/live-window.ts'
import { confirmRecordingStart } from './consent-notice.ts'
import { failPendingStart, forgetPendingStart, showFailedStart, showPendingStart } from './pending-start.ts'
import { ensureDataSpace, waitForAudioHelper, waitForRecorderRuntime } from './readiness.ts'
import { pollWanted, recorder } from './recorder.ts'
import { startRefused, tellMicFailure, tellOnlyMic } from './recording-notices.ts'
import { autoStartScreenText } from './screen/screen-reader.ts'
import { NO_CONNECTION, NOT_ALLOWED, NOT_RUNNING, STILL_STARTING, startFailure } from './start-failure.ts'
import { type StartAnswer, startSession } from './start-session.ts'
import { queueSummary } from './summary-queue.ts'

const PROBE_MS = 2500
/** The calendar is read through the local service too, which is still busy starting the recording. */
const INVITE_DELAY_MS = 2500

const ALREADY_RECORDING = {
  en: "You're already recording — the live window is open.",
  zh: '已经在录音了——会议窗口开着。',
}
const NOT_STARTED = {
  en: "Recording didn't start — try again in a moment.",
  zh: '没能开始录音——过一会儿再试。',
}
const ALREADY_STARTING = {
  en: 'A recording is already starting — give it a moment.',
  zh: '录音正在开始——稍等一下。',
}

/** Starts a recording. Throws an error for the user, or one that says that they have cancelled the start. */
export async function startRecording(options: RecordingStartOptions): Promise<{ sessionId: string }> {
  const { title = UNTITLED_MEETING, source } = options
  reopenHelperStream()
  const hindrance = await whatHinders()
  if (hindrance) {
    // The user pressed a shortcut, so no window is open that would show why nothing happens.
    if (source === 'shortcut') showFailedStart(title, hindrance[resolveUiLanguage()])
    throw new ErrorForUser(hindrance)
  }
  if (runningWork.isStartInFlight) throw new ErrorForUser(ALREADY_STARTING)
  if (runningWork.isRecording) refuseSecondRecording()

  let answer: StartAnswer
  recorder.beginStart()
  try {
    await prepare(title, source)
    answer = await startSession(title, options)
  } finally {
    recorder.endStart()
  }

  if (answer.status === 'existing_session') {
    forgetPendingStart()
    refuseSecondRecording()
  }
  if (answer.captureMode === 'not_recording') refuseWithoutCapture(answer, source)
  if (!answer.sessionId) refuseWithoutSession(answer, source)
  begin(answer, title, options)
  return { sessionId: answer.sessionId }
}

async function whatHinders(): Promise<Texts | null> {
  const isConnected = isOnlineQuick() || (await probeGateway(PROBE_MS))
  if (!isConnected) return NO_CONNECTION
  const { reachable, isStarting } = await getServiceStatus()
  if (!reachable) return isStarting ? STILL_STARTING : NOT_RUNNING
  return isAccountLeaving() ? ACCOUNT_CHANGES : null
}

function refuseSecondRecording(): never {
  showLiveWindow()
  throw new ErrorForUser(ALREADY_RECORDING)
}

async function prepare(title: string, source: RecordingSource = 'popover'): Promise<void> {
  if (!(await confirmRecordingStart(title, source))) {
    // While the card was open, a click on the menu-bar icon has shown the live window, which waits for this recording.
    pollWanted.emit()
    throw new Error(`${START_CANCELLED_PREFIX} recording not started — the consent notice was dismissed`)
  }
  showPendingStart(title)
  await waitForRecorderRuntime()
  await waitForAudioHelper()
  ensureDataSpace()
}

function refuseWithoutCapture(answer: StartAnswer, source: RecordingSource | undefined): never {
  const { errorCode: code, errorMessage: detail, sessionId } = answer
  console.warn(`[recording] start refused: ${code}${detail && ` — ${detail}`}`)
  // The local service has already created a folder for the meeting, which is empty.
  if (sessionId) deleteMeeting(sessionId).catch(() => {})
  const isSignInProblem = /sign|auth|identity|jwt|401|403/i.test(`${code} ${detail}`)
  if (!isSignInProblem) reportError('start', code, detail)
  const failure = detail
    ? startFailure(detail)
    : new ErrorForUser(NOT_ALLOWED, {
        message: `Recording couldn't start (${code}) — check Microphone and Screen & System Audio Recording in Settings → Privacy & permissions, then try again.`,
      })
  refuse(failure, startFailure(detail || code).texts, source)
}

function refuseWithoutSession({ error }: StartAnswer, source: RecordingSource | undefined): never {
  console.warn(`[recording] start_session gave no session id${error && ` — ${error}`}`)
  reportError('start', error ? 'skill_error' : 'no_session_id', error)
  const failure = error ? startFailure(error) : new ErrorForUser(NOT_STARTED)
  refuse(failure, failure.texts, source)
}

function refuse(failure: ErrorForUser, shown: Texts, source: RecordingSource | undefined): never {
  const language = resolveUiLanguage()
  startRefused(source, textIn(language, { en: failure.message, zh: shown.zh }))
  failPendingStart(shown[language])
  throw failure
}

/** Does what follows once the local service is recording. */
function begin(answer: StartAnswer, title: string, options: RecordingStartOptions): void {
  const { meetingType, source, language } = options
  const { sessionId: id, captureMode, sourcesFailed } = answer
  const systemAudioOk = captureMode !== 'mic_only'
  for (const { kind, code, message } of sourcesFailed) {
    console.warn(`[recording] ${kind} source failed at start: ${code} ${message}`)
  }
  const micFailure = sourcesFailed.find(({ kind }) => kind === 'mic')
  if (micFailure) tellMicFailure(micFailure.message)

  recorder.begin({ id, title, language, systemAudioOk }, { hasMicFailed: micFailure !== undefined })
  closeCards(isOfferToRecord)
  void autoStartScreenText(id)
  forgetPendingStart()
  if (!systemAudioOk) tellOnlyMic()
  if (meetingType && meetingType !== 'general') void storeMeetingType(id, meetingType)
  if (meetingType !== 'memo') setTimeout(findEventOfRecording, INVITE_DELAY_MS, id, title).unref()
  recordActivity()
  // Only the setup form counts as a choice of the user: other starts reuse what was chosen before.
  if (source === 'setup') saveMeetingSetup(options)
  pollWanted.emit()
}

/** Ends a recording and has its summary written. Throws when the recording may still be running. */
export async function stopRecording(id: string): Promise<void> {
  assertSafeId(id)
  // Noted before the request is sent: otherwise a poll that no longer finds the session would report an unexpected end.
  recorder.requestStop(id)
  try {
    await requestStop(id)
  } catch (error) {
    // The local service took too long to answer, but a poll may have seen that the recording has ended.
    const hasEnded = recorder.wasSeenRunning(id) && !runningWork.isRecording
    if (!hasEnded) {
      recorder.stopFailed(id)
      throw error
    }
  }
  recorder.end(id)
  pollWanted.emit()
  queueSummary(id)
}

async function requestStop(id: string): Promise<void> {
  const { ok, status } = await postTo(id, 'audio/stop', {})
  if (ok) return
  if (status !== 404) throw new Error(`stop HTTP ${status}`)
  // The local service doesn't know the session, so it won't close the meeting's record either. A summary is written for
  // closed meetings only.
  closeSessionOnDisk(id, recorder.wasSeenRunning(id) ? 'daemon_lost' : 'orphaned_start')
}

export async function setLanguage(id: string, language: string): Promise<void> {
  assertSafeId(id)
  const { ok, status } = await postTo(id, 'audio/lang', { language })
  if (!ok) throw new Error(`set language HTTP ${status}`)
}

/** Sends a request about a session. Only the status of the response is of use, so its body is discarded. */
async function postTo(id: string, request: string, body: object): Promise<Response> {
  const response = await localServiceFetch(sessionPath(id, request), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
    isHarmlessTwice: true,
  })
  await response.body?.cancel()
  return response
}

// One dictation with the local service: it is asked to listen, and streams what it understands.

import { record, text, trimmed } from '../../shared/untrusted.ts'
import { delay } from '../foundation/delay.ts'
import { isAccountLeaving, runningWork } from '../foundation/running-work.ts'
import { getDictationSettings } from '../foundation/settings.ts'
import { readEvents } from '../service/event-stream.ts'
import { checkLocalService, localServiceFetch } from '../service/local-service.ts'
import { type Dictation, isCurrent, isHandsFree, joined, wordsOf } from './current-dictation.ts'
import {
  ALREADY_RUNNING,
  BROKEN,
  breakOff,
  decline,
  fail,
  NEEDS_SERVICE,
  NO_ANSWER,
  NOT_STARTED,
  reportFailure,
} from './endings.ts'
import { finish } from './finish-dictation.ts'
import { showProgress } from './overlay-state.ts'
import { askForSession, endSession } from './service-calls.ts'

const ACCOUNT_CHANGES = 'Changing accounts — try again in a moment'
const MEETING_ACTIVE = 'Recording meeting notes — voice input paused'
/** A service that stops so soon after the last words does not stop because of silence. */
const STILL_TALKING_MS = 10_000
const REOPEN_MS = 500

const PATIENCE_MS = 10_000

/** The latest session that the service gave, until it was asked to end for a new one. */
let lastSessionId: string | null = null

export async function startSession(dictation: Dictation): Promise<void> {
  if (runningWork.isRecording || runningWork.isStartInFlight) return decline(dictation, MEETING_ACTIVE)
  if (isAccountLeaving()) return decline(dictation, ACCOUNT_CHANGES)
  let sessionId: string
  // The user waits no longer; the answer is still waited for, to close the microphone that it has opened.
  const patience = setTimeout(() => fail(dictation, NO_ANSWER), PATIENCE_MS)
  try {
    const begun = await begin(dictation)
    if (!begun) return
    sessionId = begun
  } catch {
    return fail(dictation, NO_ANSWER)
  } finally {
    clearTimeout(patience)
  }
  lastSessionId = sessionId
  if (!isCurrent(dictation)) return void endSession(sessionId)

  dictation.sessionId = sessionId
  dictation.times.listening = Date.now()
  if (dictation.isFinishWanted) return finish(dictation)
  showProgress(dictation)
  return follow(dictation)
}

/** The name of the new session. Null when there is none, which the user has been told then. */
async function begin(dictation: Dictation): Promise<string | null> {
  const { language } = getDictationSettings()
  let response = await askForSession(language)
  let answer = await response.json().catch(() => null)
  if (response.status === 409 && record(answer).error !== 'meeting_active' && lastSessionId) {
    // Its end may have been lost on the way.
    const leftover = lastSessionId
    lastSessionId = null
    await endSession(leftover)
    if (!isCurrent(dictation)) return null
    response = await askForSession(language)
    answer = await response.json().catch(() => null)
  }
  const { session_id, error, message } = record(answer)
  if (response.ok) {
    if (!trimmed(session_id)) fail(dictation, NOT_STARTED)
    return trimmed(session_id) || null
  }
  if (response.status === 404) fail(dictation, NEEDS_SERVICE)
  else if (response.status !== 409) {
    fail(dictation, trimmed(message) || "Dictation couldn't start — try again in a moment.")
  } else if (error === 'meeting_active') decline(dictation, MEETING_ACTIVE)
  else fail(dictation, ALREADY_RUNNING)
  return null
}

/** Keeps up with what is understood. Without a stream the text comes at the end, all at once. */
async function follow(dictation: Dictation): Promise<void> {
  const listening = checkLocalService()
  let isFollowed = await readStream(dictation)
  while (isFollowed) {
    await delay(REOPEN_MS)
    if (!isRecording(dictation)) return
    const [before, now] = await Promise.all([listening, checkLocalService()])
    isFollowed = now.reachable && now.pid === before.pid && (await readStream(dictation))
    // It has ended, or another service runs that knows nothing of it: the user would go on speaking to nobody.
    if (!isFollowed) stopped(dictation)
  }
}

/** False when there is no stream, or no need for one any more. */
async function readStream(dictation: Dictation): Promise<boolean> {
  let isOpen = false
  try {
    const response = await localServiceFetch('/v1/dictation/stream', { signal: dictation.stream.signal })
    if (!response.ok || !response.body) {
      await response.body?.cancel()
      return false
    }
    isOpen = true
    for await (const event of readEvents(response.body)) {
      if (!isCurrent(dictation)) return false
      hear(dictation, record(event))
      if (isRecording(dictation)) showProgress(dictation)
    }
  } catch {
    // It broke off, or the dictation is over.
  }
  return isOpen && isRecording(dictation)
}

function hear(dictation: Dictation, event: Record<string, unknown>): void {
  const said = text(event.text)
  switch (event.type) {
    case 'partial':
      dictation.unfinished = said
      markSpeech(dictation, said)
      break
    case 'final':
      dictation.finished = text(event.full_text, joined(dictation.finished, said))
      dictation.unfinished = ''
      markSpeech(dictation, text(event.text ?? event.full_text))
      break
    case 'stopped':
      dictation.finished = text(event.full_text, dictation.finished)
      dictation.unfinished = ''
      stopped(dictation)
      break
    case 'error':
      broken(dictation, trimmed(event.message) || BROKEN)
  }
}

function markSpeech(dictation: Dictation, words: string): void {
  if (!words.trim()) return
  dictation.lastSpeechAt = Date.now()
  dictation.times.firstWords ??= Date.now()
}

/** The service listens no more. */
function stopped(dictation: Dictation): void {
  if (!isRecording(dictation)) return
  const isStillTalking = Date.now() - dictation.lastSpeechAt < STILL_TALKING_MS
  dictation.endedByItself = !(isHandsFree(dictation) && isStillTalking)
  void finish(dictation)
}

/** What was understood until then is worth as much as that of any other dictation. */
function broken(dictation: Dictation, message: string): void {
  if (!isRecording(dictation)) return
  if (wordsOf(dictation).trim()) {
    reportFailure(message)
    dictation.endedByItself = true
    void finish(dictation)
  } else {
    fail(dictation, message)
    // It may have understood something that it has not told yet.
    void breakOff(dictation, message)
  }
}

function isRecording(dictation: Dictation): boolean {
  return isCurrent(dictation) && dictation.phase === 'recording'
}

// The connection to the local service during one dictation. The service records the microphone and streams the
// recognised words.

import type { Texts } from '../../shared/interface-language.ts'
import { record, text, trimmed } from '../../shared/untrusted.ts'
import { delay } from '../foundation/delay.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { isAccountLeaving, isRecordingOn } from '../foundation/running-work.ts'
import { readSetting } from '../foundation/settings.ts'
import { readEvents } from '../service/event-stream.ts'
import { checkLocalService, openServiceStream } from '../service/local-service.ts'
import { type Dictation, isCurrent, isHandsFree, joined, wordsOf } from './current-dictation.ts'
import { endAndSaveWords, failDictation, refuseDictation, reportFailure } from './endings.ts'
import { finishDictation } from './finish-dictation.ts'
import {
  ACCOUNT_CHANGES,
  ALREADY_RUNNING,
  BROKEN,
  MEETING_ACTIVE,
  NEEDS_SERVICE,
  NO_ANSWER,
  NOT_STARTED,
  REFUSED,
} from './messages.ts'
import { showProgress } from './overlay-state.ts'
import { askForSession, endSession } from './service-calls.ts'

/** If the local service stops so soon after the last words, the reason is not that the user was silent. */
const RECENT_SPEECH_MS = 10_000
const REOPEN_MS = 500

const LONGEST_WAIT_MS = 10_000

/** The last session that the local service has started. */
let lastSessionId: string | null = null

/** Starts the recording for a dictation, and then shows the recognised words until it ends. */
export async function startSession(dictation: Dictation): Promise<void> {
  if (isRecordingOn()) return refuseDictation(dictation, MEETING_ACTIVE)
  if (isAccountLeaving()) return refuseDictation(dictation, ACCOUNT_CHANGES)
  // After this time the user gets an error. The answer is still awaited, to close the microphone if the service has
  // opened it.
  const patience = setTimeout(() => failDictation(dictation, NO_ANSWER), LONGEST_WAIT_MS)
  try {
    // One after the other: the local service refuses a session while one from an earlier dictation is open.
    await inTurn('start dictation', () => openSession(dictation))
  } catch {
    return failDictation(dictation, NO_ANSWER)
  } finally {
    clearTimeout(patience)
  }
  if (!dictation.sessionId || !isCurrent(dictation)) return
  dictation.times.listening = Date.now()
  if (dictation.isFinishRequested) return finishDictation(dictation)
  showProgress(dictation)
  return followRecognition(dictation)
}

/**
 * Gives the dictation its session, or tells the user why there is none. If the dictation has ended meanwhile, the
 * session is closed again.
 */
async function openSession(dictation: Dictation): Promise<void> {
  // The dictation may have ended while an earlier one was still starting. Then the microphone stays closed.
  if (!isCurrent(dictation)) return
  const { language } = readSetting('dictation')
  let response = await askForSession(language)
  let answer = await response.json().catch(() => null)
  if (response.status === 409 && record(answer).error !== 'meeting_active' && lastSessionId) {
    // The service says that a dictation is already running. That may be our last one, if the request to stop it was
    // lost.
    const leftover = lastSessionId
    lastSessionId = null
    await endSession(leftover)
    if (!isCurrent(dictation)) return
    response = await askForSession(language)
    answer = await response.json().catch(() => null)
  }
  const { session_id, error, message } = record(answer)
  if (response.ok) {
    lastSessionId = trimmed(session_id) || null
    if (!lastSessionId) failDictation(dictation, NOT_STARTED)
    else if (isCurrent(dictation)) dictation.sessionId = lastSessionId
    else await endSession(lastSessionId)
    return
  }
  if (response.status === 404) failDictation(dictation, NEEDS_SERVICE)
  else if (response.status !== 409) {
    failDictation(dictation, saidByService(message) ?? REFUSED)
  } else if (error === 'meeting_active') refuseDictation(dictation, MEETING_ACTIVE)
  else failDictation(dictation, ALREADY_RUNNING)
}

/**
 * Receives the recognised words while the user speaks. If that isn't possible, all words come at the end of the
 * dictation.
 */
async function followRecognition(dictation: Dictation): Promise<void> {
  const listening = checkLocalService()
  let isFollowed = await readStream(dictation)
  while (isFollowed) {
    await delay(REOPEN_MS)
    if (!isRecording(dictation)) return
    const [before, now] = await Promise.all([listening, checkLocalService()])
    isFollowed = now.reachable && now.pid === before.pid && (await readStream(dictation))
    // Nobody is recording any more: the session has ended, or the service has restarted and doesn't know it.
    if (!isFollowed) handleStop(dictation)
  }
}

/** Reads the stream of words to its end. Returns false if there was none or if the dictation is over. */
async function readStream(dictation: Dictation): Promise<boolean> {
  let isOpen = false
  try {
    const response = await openServiceStream('/v1/dictation/stream', dictation.stream.signal)
    if (!response.ok || !response.body) {
      await response.body?.cancel()
      return false
    }
    isOpen = true
    for await (const event of readEvents(response.body)) {
      if (!isCurrent(dictation)) return false
      handleEvent(dictation, record(event))
      if (isRecording(dictation)) showProgress(dictation)
    }
  } catch {
    // The connection was lost, or the dictation is over.
  }
  return isOpen && isRecording(dictation)
}

function handleEvent(dictation: Dictation, event: Record<string, unknown>): void {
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
      handleStop(dictation)
      break
    case 'error':
      handleServiceError(dictation, saidByService(event.message) ?? BROKEN)
  }
}

function markSpeech(dictation: Dictation, words: string): void {
  if (!words.trim()) return
  dictation.lastSpeechAt = Date.now()
  dictation.times.firstWords ??= Date.now()
}

/** The local service speaks one language only. Returns null if it has said nothing. */
function saidByService(message: unknown): Texts | null {
  const words = trimmed(message)
  return words ? { en: words, zh: words } : null
}

/** The local service has stopped recording. */
function handleStop(dictation: Dictation): void {
  if (!isRecording(dictation)) return
  const isSpeaking = Date.now() - dictation.lastSpeechAt < RECENT_SPEECH_MS
  dictation.endedByItself = !(isHandsFree(dictation) && isSpeaking)
  void finishDictation(dictation)
}

/** The local service reports an error. Words that it has already recognised are used as in any other dictation. */
function handleServiceError(dictation: Dictation, message: Texts): void {
  if (!isRecording(dictation)) return
  if (wordsOf(dictation).trim()) {
    reportFailure(message)
    dictation.endedByItself = true
    void finishDictation(dictation)
  } else {
    failDictation(dictation, message)
    // The answer to the request to stop may contain words that were not in the stream yet.
    void endAndSaveWords(dictation, message)
  }
}

function isRecording(dictation: Dictation): boolean {
  return isCurrent(dictation) && dictation.phase === 'recording'
}

// All the ways in which a dictation ends without inserting a text: after an error, or because the user cancels it. Each
// of them also closes the microphone.

import { desktop } from '../../platform/desktop.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { reportError } from '../gateway/error-reports.ts'
import { ModelRefusal } from '../gateway/model-failure.ts'
import {
  clearCurrentDictation,
  currentDictation,
  type Dictation,
  isCurrent,
  wordsOf,
} from './current-dictation.ts'
import { appendHistoryEntry, type Outcome, updateHistoryEntry } from './dictation-history.ts'
import { releaseEscape } from './escape-key.ts'
import {
  ALREADY_RUNNING,
  NEEDS_SERVICE,
  NO_ANSWER,
  NOT_ANSWERED,
  NOT_STARTED,
  NOT_TRANSLATED,
} from './messages.ts'
import { ERROR_MS, hideOverlay, showEnd } from './overlay-state.ts'
import { endSession } from './service-calls.ts'

/** Ends a dictation after an error. Shows the message to the user and reports the error to the developers. */
export function failDictation(dictation: Dictation, message: Texts, cause?: unknown): void {
  if (!isCurrent(dictation)) return
  console.warn(`[dictation] ${message.en}${cause ? `: ${errMsg(cause)}` : ''}`)
  reportFailure(message, cause)
  closeDictation(dictation)
  showEnd('error', dictation.mode, message, ERROR_MS)
}

/** Ends a dictation that isn't possible now, such as during a meeting. Tells the user, but reports no error. */
export function refuseDictation(dictation: Dictation, message: Texts): void {
  if (!isCurrent(dictation)) return
  closeDictation(dictation)
  showEnd('notice', dictation.mode, message, ERROR_MS)
}

/**
 * Cancels the running dictation for the user. Work that still runs for it notices that it isn't the current one, and
 * stops.
 */
export function cancelDictation(): void {
  const dictation = currentDictation()
  if (!dictation || dictation.phase === 'inserting') return
  closeDictation(dictation)
  hideOverlay(dictation.mode)
}

/**
 * Ends a dictation that can't continue, and saves its words in the history and on the clipboard. The words so far are
 * saved immediately, since the application may be about to end.
 */
export async function endAndSaveWords(dictation: Dictation, why: Texts): Promise<void> {
  closeDictation(dictation)
  const words = wordsOf(dictation)
  await saveWords(dictation, words, why)
  const allWords = await stopListening(dictation)
  // The user may have copied something else meanwhile.
  if (allWords !== words) await saveWords(dictation, allWords, why)
}

/** Stops everything that belongs to a dictation, and lets another one begin. */
export function closeDictation(dictation: Dictation): void {
  stopWatching(dictation)
  dictation.stream.abort()
  void stopListening(dictation)
  clearCurrentDictation(dictation)
}

/**
 * Closes the microphone and returns all recognised words. The request is sent only once, however often this is called.
 */
export async function stopListening(dictation: Dictation): Promise<string> {
  if (!dictation.sessionId) return ''
  dictation.allWords ??= endSession(dictation.sessionId)
  return dictation.allWords
}

/** After this, neither Escape, a second press of the key nor silence has an effect on the dictation. */
export function stopWatching(dictation: Dictation): void {
  clearTimeout(dictation.shortPress)
  dictation.shortPress = undefined
  clearInterval(dictation.silenceWatch)
  releaseEscape()
}

/**
 * Saves the outcome of a dictation in its entry of the history. Returns false if that fails. The caller then has to
 * keep the words in another place.
 */
export function saveOutcome(dictation: Dictation, outcome: Outcome): boolean {
  try {
    if (dictation.entryId) updateHistoryEntry(dictation.entryId, outcome)
    else dictation.entryId = appendHistoryEntry(outcome).id
    return true
  } catch (error) {
    console.warn('[dictation-history] persist failed:', error)
    return false
  }
}

async function saveWords(dictation: Dictation, said: string, why: Texts): Promise<void> {
  const words = said.trim()
  if (!words) return
  const { mode } = dictation
  // A translation or an answer still needs a model. The history shows the error and offers to try again.
  const isDone = mode === 'fix'
  saveOutcome(dictation, {
    mode,
    raw: words,
    result: isDone ? words : '',
    status: isDone ? 'ok' : 'error',
    error: isDone ? undefined : why[resolveUiLanguage()],
  })
  await copyWords(words)
}

export function copyWords(words: string): Promise<void> {
  return desktop.clipboard.writeText(words).catch((error) => console.warn('[dictation] not copied:', error))
}

/** The codes of errors in reports. All others have "stream_error". */
const CODES = new Map<Texts, string>([
  [NEEDS_SERVICE, 'needs_daemon'],
  [NOT_STARTED, 'start_failed'],
  [NO_ANSWER, 'start_failed'],
  [NOT_ANSWERED, 'model_failed'],
  [NOT_TRANSLATED, 'model_failed'],
])

/** Reports an error to the developers, except for problems that are not faults of Ombrel. */
export function reportFailure(message: Texts, cause?: unknown): void {
  // With status 429 the gateway refuses requests for a while, because there were too many. The local service repeats what
  // the gateway has said.
  const isRefused = cause instanceof ModelRefusal ? cause.status === 429 : /(?<!\d)429(?!\d)/.test(message.en)
  if (message === ALREADY_RUNNING || isRefused) return
  reportError('dictation', CODES.get(message) ?? 'stream_error', cause ? errMsg(cause) : message.en)
}

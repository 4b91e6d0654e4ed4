// Every way in which a dictation ends without text where the user types. None leaves the microphone open.

import { desktop } from '../../platform/desktop.ts'
import { reportError } from '../gateway/error-reports.ts'
import { currentDictation, type Dictation, forget, isCurrent, wordsOf } from './current-dictation.ts'
import { giveEscapeBack } from './escape-key.ts'
import { appendHistoryEntry, type Outcome, updateHistoryEntry } from './history.ts'
import { ERROR_MS, hideOverlay, showEnd } from './overlay-state.ts'
import { endSession } from './service-calls.ts'

export const NEEDS_SERVICE = 'Dictation needs the updated daemon'
export const NO_ANSWER = "Ombrel's background service doesn't answer — try again in a moment"
export const NOT_STARTED = 'Dictation failed to start'
export const BROKEN = 'Dictation error'
export const ALREADY_RUNNING = 'Another dictation is already running'

/** Shows why nothing came of it, and tells the makers. */
export function fail(dictation: Dictation, message: string, detail = ''): void {
  if (!isCurrent(dictation)) return
  console.warn(`[dictation] ${message}${detail && `: ${detail}`}`)
  reportFailure(message, detail)
  close(dictation)
  showEnd('error', dictation.mode, message, ERROR_MS)
}

/** As `fail`, for what is nobody's fault. */
export function decline(dictation: Dictation, message: string): void {
  if (!isCurrent(dictation)) return
  close(dictation)
  showEnd('notice', dictation.mode, message, ERROR_MS)
}

/** The user doesn't want it any more. What is under way for it finds it gone, and stops. */
export function cancelDictation(): void {
  const dictation = currentDictation()
  if (!dictation || dictation.phase === 'inserting') return
  close(dictation)
  hideOverlay(dictation.mode)
}

/**
 * Ends a dictation that can't go on, and keeps what was said in the history and on the clipboard. The first of it is kept
 * at once, for the application may be ending.
 */
export async function breakOff(dictation: Dictation, why: string): Promise<void> {
  close(dictation)
  const words = wordsOf(dictation)
  await keepWords(dictation, words, why)
  const allWords = await stopListening(dictation)
  // The user may have copied something else meanwhile.
  if (allWords !== words) await keepWords(dictation, allWords, why)
}

/** Takes away what could still end or change a dictation, and lets another one begin. */
export function close(dictation: Dictation): void {
  stopWaiting(dictation)
  dictation.stream.abort()
  void stopListening(dictation)
  forget(dictation)
}

/** Closes the microphone, if it is open, and answers all that was said. The service is asked once. */
export async function stopListening(dictation: Dictation): Promise<string> {
  if (!dictation.sessionId) return ''
  dictation.allWords ??= endSession(dictation.sessionId)
  return dictation.allWords
}

/** From here on neither Escape, a second press nor silence ends it. */
export function stopWaiting(dictation: Dictation): void {
  clearTimeout(dictation.shortPress)
  dictation.shortPress = undefined
  clearInterval(dictation.silenceWatch)
  giveEscapeBack()
}

/** Saves how a dictation went, each in one entry. False when that can't be stored: the words are nowhere else then. */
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

async function keepWords(dictation: Dictation, said: string, why: string): Promise<void> {
  const words = said.trim()
  if (!words) return
  const { mode } = dictation
  // Only what needs no model is done by now; the history offers to try the rest again.
  const isDone = mode === 'fix'
  saveOutcome(dictation, {
    mode,
    raw: words,
    result: isDone ? words : '',
    status: isDone ? 'ok' : 'error',
    error: isDone ? undefined : why,
  })
  await copyWords(words)
}

export function copyWords(words: string): Promise<void> {
  return desktop.clipboard.writeText(words).catch((error) => console.warn('[dictation] not copied:', error))
}

/** Tells the makers, except of what is no fault. */
export function reportFailure(message: string, detail = ''): void {
  // A gateway that refuses for a while is no fault of the application.
  if (message === ALREADY_RUNNING || /(?<!\d)429(?!\d)/.test(`${message} ${detail}`)) return
  reportError('dictation', codeOf(message), detail || message)
}

function codeOf(message: string): string {
  if (message === NEEDS_SERVICE) return 'needs_daemon'
  if (message === NOT_STARTED || message === NO_ANSWER) return 'start_failed'
  return /polish|translate|answer/i.test(message) ? 'model_failed' : 'stream_error'
}

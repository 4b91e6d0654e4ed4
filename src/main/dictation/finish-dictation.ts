// Processes a dictation after the user has finished speaking: gets all words, has them translated or answered if that
// is wanted, and inserts the text.

import type { DictationMode } from '../../shared/contract/dictation.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { isSignedOut } from '../service/local-service.ts'
import { sendToMainWindow } from '../windows/main-window.ts'
import { type Dictation, isCurrent, isForChat, type Times, wordsOf } from './current-dictation.ts'
import {
  closeDictation,
  copyWords,
  endAndSaveWords,
  failDictation,
  refuseDictation,
  saveOutcome,
  stopListening,
  stopWatching,
} from './endings.ts'
import { insertText } from './insert-text.ts'
import {
  ANSWER_IN_CHAT,
  ASKED,
  BROKEN,
  NOT_ANSWERED,
  NOT_TRANSLATED,
  NOTHING_HEARD,
  SIGNED_OUT,
} from './messages.ts'
import { SUCCESS_MS, showEnd, showProgress } from './overlay-state.ts'
import { runModel } from './run-model.ts'

const NOTHING_HEARD_MS = 1600

/** Finishes a dictation. Does nothing when called a second time. Never throws: the user is told about errors. */
export async function finishDictation(dictation: Dictation): Promise<void> {
  if (!isCurrent(dictation) || dictation.phase !== 'recording') return
  stopWatching(dictation)
  if (!dictation.sessionId) {
    dictation.isFinishRequested = true
    return
  }
  dictation.phase = 'processing'
  dictation.times.released = Date.now()
  showProgress(dictation)
  try {
    await deliverWords(dictation)
  } catch (error) {
    console.error('[dictation] failed:', error)
    failDictation(dictation, BROKEN, error)
    if (!dictation.entryId) await endAndSaveWords(dictation, BROKEN)
  }
}

async function deliverWords(dictation: Dictation): Promise<void> {
  const { mode, times } = dictation
  const early = startEarly(dictation)
  const allWords = await stopListening(dictation)
  if (!isCurrent(dictation)) return
  dictation.stream.abort()
  // If the local service has crashed or restarted, it can't return the words. Then those from the stream are used.
  const raw = allWords.trim() || wordsOf(dictation).trim()
  Object.assign(dictation, { finished: raw, unfinished: '' })
  times.understood = Date.now()

  if (!raw) {
    saveOutcome(dictation, { mode, raw: '', result: '', status: 'empty' })
    return endWith(dictation, 'error', NOTHING_HEARD, NOTHING_HEARD_MS)
  }
  if (isForChat(dictation)) {
    const isRefused = await isSignedOut()
    if (!isCurrent(dictation)) return
    if (isRefused) {
      const error = SIGNED_OUT[resolveUiLanguage()]
      saveOutcome(dictation, { mode, raw, result: '', status: 'error', error })
      return refuseDictation(dictation, SIGNED_OUT)
    }
    saveOutcome(dictation, { mode, raw, result: ANSWER_IN_CHAT[resolveUiLanguage()], status: 'ok' })
    sendToMainWindow('snap:ask', raw)
    return endWith(dictation, 'success', ASKED, SUCCESS_MS)
  }

  const { text, error, wasEarly } = mode === 'fix' ? { text: raw } : await answerFor(mode, raw, early)
  if (!isCurrent(dictation)) return
  times.ready = Date.now()
  if (!text) {
    const message = mode === 'ask' ? NOT_ANSWERED : NOT_TRANSLATED
    const why = message[resolveUiLanguage()]
    const isSaved = saveOutcome(dictation, { mode, raw, result: '', status: 'error', error: why })
    if (!isSaved) void copyWords(raw)
    return failDictation(dictation, message, error)
  }
  logTiming(mode, times, text.length, wasEarly)
  await insertText(dictation, text, () => saveOutcome(dictation, { mode, raw, result: text, status: 'ok' }))
}

/** A request to the model that was sent before all words were confirmed. */
interface EarlyReply {
  words: string
  /** Resolves to null if the request has failed. */
  reply: Promise<string | null>
}

/**
 * Asks the model before the local service has confirmed all words. The words usually don't change any more, and the
 * answer comes sooner.
 */
function startEarly(dictation: Dictation): EarlyReply | null {
  const words = wordsOf(dictation).trim()
  if (dictation.mode === 'fix' || isForChat(dictation) || !words) return null
  return { words, reply: runModel(dictation.mode, words).catch(() => null) }
}

interface Answer {
  text: string
  error?: unknown
  wasEarly?: boolean
}

async function answerFor(mode: DictationMode, words: string, early: EarlyReply | null): Promise<Answer> {
  const reply = early?.words === words ? await early.reply : null
  if (reply) return { text: reply, wasEarly: true }
  try {
    return { text: await runModel(mode, words) }
  } catch (error) {
    return { text: '', error }
  }
}

function endWith(dictation: Dictation, phase: 'success' | 'error', message: Texts, ms: number): void {
  closeDictation(dictation)
  showEnd(phase, dictation.mode, message, ms)
}

function logTiming(mode: DictationMode, times: Times, length: number, wasEarly = false): void {
  const took = (from?: number, to?: number) => (from && to ? `${Math.max(0, Math.round(to - from))}ms` : '–')
  const { pressed, listening, firstWords, released, understood, ready } = times
  const steps = [
    `press→session ${took(pressed, listening)}`,
    `press→first text ${took(pressed, firstWords)}`,
    `held ${took(pressed, released)}`,
    `release→final text ${took(released, understood)}`,
    `polish ${took(understood, ready)}${wasEarly ? ' (speculative hit)' : ''}`,
    `release→ready ${took(released, ready)}`,
    `${length} chars`,
  ]
  console.log(`[dictation] timing ${mode}: ${steps.join(' · ')}`)
}

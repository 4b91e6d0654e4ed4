// From the moment when the user is done speaking to the text in its place.

import type { DictationMode } from '../../shared/contract/dictation.ts'
import { errMsg } from '../../shared/text.ts'
import { getDictationSettings } from '../foundation/settings.ts'
import { appendJournalEntry } from '../knowledge/journal.ts'
import { sendToMainWindow } from '../windows/main-window.ts'
import { type Dictation, isCurrent, isForChat, type Times, wordsOf } from './current-dictation.ts'
import {
  BROKEN,
  breakOff,
  close,
  copyWords,
  fail,
  saveOutcome,
  stopListening,
  stopWaiting,
} from './endings.ts'
import { insertText } from './insert-text.ts'
import { SUCCESS_MS, showEnd, showProgress } from './overlay-state.ts'
import { runModel } from './run-model.ts'

const NOTHING_HEARD_MS = 1600

/** A dictation is finished once, whoever asks for it how often. It never fails. */
export async function finish(dictation: Dictation): Promise<void> {
  if (!isCurrent(dictation) || dictation.phase !== 'recording') return
  stopWaiting(dictation)
  if (!dictation.sessionId) {
    dictation.isFinishWanted = true
    return
  }
  dictation.phase = 'processing'
  dictation.times.released = Date.now()
  showProgress(dictation)
  try {
    await bringToItsPlace(dictation)
  } catch (error) {
    console.error('[dictation] failed:', error)
    fail(dictation, BROKEN, errMsg(error))
    if (!dictation.entryId) await breakOff(dictation, BROKEN)
  }
}

async function bringToItsPlace(dictation: Dictation): Promise<void> {
  const { mode, times } = dictation
  const early = startEarly(dictation)
  const allWords = await stopListening(dictation)
  if (!isCurrent(dictation)) return
  dictation.stream.abort()
  // The service may have died, or started again and know nothing of it. What it has said until then still counts.
  const raw = allWords.trim() || wordsOf(dictation).trim()
  Object.assign(dictation, { finished: raw, unfinished: '' })
  times.understood = Date.now()

  if (!raw) {
    saveOutcome(dictation, { mode, raw: '', result: '', status: 'empty' })
    return endWith(dictation, 'error', "Didn't catch that", NOTHING_HEARD_MS)
  }
  if (isForChat(dictation)) {
    saveOutcome(dictation, { mode, raw, result: '→ Ombrel Chat', status: 'ok' })
    sendToMainWindow('snap:ask', raw)
    return endWith(dictation, 'success', 'Asked Ombrel', SUCCESS_MS)
  }

  const { text, error, wasEarly } = mode === 'fix' ? { text: raw } : await ask(mode, raw, early)
  if (!isCurrent(dictation)) return
  times.ready = Date.now()
  if (!text) {
    const message =
      mode === 'ask' ? "Couldn't get an answer — try again" : "Couldn't translate that — try again"
    const isKept = saveOutcome(dictation, { mode, raw, result: '', status: 'error', error: message })
    if (!isKept) void copyWords(raw)
    return fail(dictation, message, error)
  }
  logTiming(mode, times, text.length, wasEarly)
  await insertText(dictation, text, () => {
    if (mode !== 'ask' && getDictationSettings().journal) appendJournalEntry(text)
    return saveOutcome(dictation, { mode, raw, result: text, status: 'ok' })
  })
}

interface Early {
  words: string
  /** Null when it failed. */
  reply: Promise<string | null>
}

/** Most often the service has understood everything by now: the model then needn't wait until it says so. */
function startEarly(dictation: Dictation): Early | null {
  const words = wordsOf(dictation).trim()
  if (dictation.mode === 'fix' || isForChat(dictation) || !words) return null
  return { words, reply: runModel(dictation.mode, words).catch(() => null) }
}

interface Answer {
  text: string
  error?: string
  wasEarly?: boolean
}

async function ask(mode: DictationMode, words: string, early: Early | null): Promise<Answer> {
  const reply = early?.words === words ? await early.reply : null
  if (reply) return { text: reply, wasEarly: true }
  try {
    return { text: await runModel(mode, words) }
  } catch (error) {
    return { text: '', error: errMsg(error) }
  }
}

function endWith(dictation: Dictation, phase: 'success' | 'error', message: string, ms: number): void {
  close(dictation)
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

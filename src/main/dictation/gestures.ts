// Begins and finishes dictations with keys and buttons. The user holds a key while speaking, presses it twice to
// continue without holding it, or taps a key or button to begin and once more to finish.

import type { DictationMode } from '../../shared/contract/dictation.ts'
import { readSetting } from '../foundation/settings.ts'
import {
  currentDictation,
  type Dictation,
  type HoldKey,
  isHandsFree,
  newDictation,
} from './current-dictation.ts'
import { startSession } from './dictation-session.ts'
import { closeDictation } from './endings.ts'
import { takeEscape } from './escape-key.ts'
import { finishDictation } from './finish-dictation.ts'
import { CANCELLED } from './messages.ts'
import { showEnd, showProgress } from './overlay-state.ts'

/** After a shorter press, the dictation waits for a second one before it finishes. */
const DOUBLE_TAP_MS = 400
/** A dictation without a held key finishes after this silence, since the user may have walked away. */
const SILENCE_MS = 20_000
const SILENCE_WATCH_MS = 2000
const CANCELLED_MS = 900

export function keyDown(key: HoldKey): void {
  const { enabled, fixHotkey, askHotkey } = readSetting('dictation')
  if (!enabled) return
  const dictation = currentDictation()
  if (!dictation) {
    if (key === fixHotkey) beginDictation('fix', key)
    else if (key === askHotkey) beginDictation('ask', key)
    return
  }
  if (dictation.phase !== 'recording' || dictation.key !== key) return
  if (dictation.shortPress) lock(dictation)
  else if (dictation.isLocked) void finishDictation(dictation)
}

function lock(dictation: Dictation): void {
  clearTimeout(dictation.shortPress)
  Object.assign(dictation, { shortPress: undefined, isLocked: true })
  showProgress(dictation)
}

export function keyUp(key: HoldKey): void {
  const dictation = currentDictation()
  if (dictation?.phase !== 'recording' || dictation.key !== key || dictation.isLocked) return
  const held = Date.now() - dictation.times.pressed
  if (held >= DOUBLE_TAP_MS) return void finishDictation(dictation)
  clearTimeout(dictation.shortPress)
  dictation.shortPress = setTimeout(finishDictation, DOUBLE_TAP_MS - held, dictation)
}

/**
 * To be called when the program that watches the keys has ended. Nobody can tell then when the user releases a held
 * key, so the dictation continues as if they had pressed it twice, and finishes after a silence.
 */
export function keyMonitorLost(): void {
  const dictation = currentDictation()
  if (dictation?.phase === 'recording' && dictation.key && !dictation.shortPress) lock(dictation)
}

/** To be called when the user has tapped Control, alone or with another key. */
export function controlTapped(mode: DictationMode): void {
  if (readSetting('dictation').toggleHotkey === 'control') triggerDictation(mode)
}

/** Begins a dictation for which no key has to be held, or finishes it if it is running. */
export function triggerDictation(mode: DictationMode): void {
  if (!readSetting('dictation').enabled) return
  const dictation = currentDictation()
  if (!dictation) beginDictation(mode, null)
  else if (!dictation.key) void finishDictation(dictation)
}

export function confirmDictation(): void {
  const dictation = currentDictation()
  if (dictation) void finishDictation(dictation)
}

function beginDictation(mode: DictationMode, key: HoldKey | null): void {
  const dictation = newDictation(mode, key)
  takeEscape(() => {
    closeDictation(dictation)
    showEnd('error', mode, CANCELLED, CANCELLED_MS)
  })
  dictation.silenceWatch = setInterval(endAfterSilence, SILENCE_WATCH_MS, dictation)
  showProgress(dictation)
  void startSession(dictation)
}

function endAfterSilence(dictation: Dictation): void {
  if (!isHandsFree(dictation) || Date.now() - dictation.lastSpeechAt < SILENCE_MS) return
  dictation.endedByItself = true
  void finishDictation(dictation)
}

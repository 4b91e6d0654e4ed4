// What keys and buttons do: hold a key to speak, press it twice to go on without holding it, or tap to begin and end.

import type { DictationMode } from '../../shared/contract/dictation.ts'
import { getDictationSettings } from '../foundation/settings.ts'
import {
  currentDictation,
  type Dictation,
  type HoldKey,
  isHandsFree,
  newDictation,
} from './current-dictation.ts'
import { startSession } from './dictation-session.ts'
import { close } from './endings.ts'
import { takeEscape } from './escape-key.ts'
import { finish } from './finish-dictation.ts'
import { showEnd, showProgress } from './overlay-state.ts'

/** A key that is let go of sooner may be pressed a second time. */
const DOUBLE_TAP_MS = 400
/** Who has both hands free may also have walked away. */
const SILENCE_MS = 20_000
const SILENCE_WATCH_MS = 2000
const CANCELLED_MS = 900

export function keyDown(key: HoldKey): void {
  const { enabled, fixHotkey, askHotkey } = getDictationSettings()
  if (!enabled) return
  const dictation = currentDictation()
  if (!dictation) {
    if (key === fixHotkey) begin('fix', key)
    else if (key === askHotkey) begin('ask', key)
    return
  }
  if (dictation.phase !== 'recording' || dictation.key !== key) return
  if (dictation.shortPress) lock(dictation)
  else if (dictation.isLocked) void finish(dictation)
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
  if (held >= DOUBLE_TAP_MS) return void finish(dictation)
  clearTimeout(dictation.shortPress)
  dictation.shortPress = setTimeout(finish, DOUBLE_TAP_MS - held, dictation)
}

/** Nobody tells when the key is let go of. The microphone would stay open until it is pressed again, so silence ends it. */
export function keysLost(): void {
  const dictation = currentDictation()
  if (dictation?.phase === 'recording' && dictation.key && !dictation.shortPress) lock(dictation)
}

/** A tap of Control, alone or with another key. */
export function tapped(mode: DictationMode): void {
  if (getDictationSettings().toggleHotkey === 'control') triggerDictation(mode)
}

/** Begins a dictation that goes on by itself, or ends the one that does. */
export function triggerDictation(mode: DictationMode): void {
  if (!getDictationSettings().enabled) return
  const dictation = currentDictation()
  if (!dictation) begin(mode, null)
  else if (!dictation.key) void finish(dictation)
}

export function confirmDictation(): void {
  const dictation = currentDictation()
  if (dictation) void finish(dictation)
}

function begin(mode: DictationMode, key: HoldKey | null): void {
  const dictation = newDictation(mode, key)
  takeEscape(() => {
    close(dictation)
    showEnd('error', mode, 'Cancelled', CANCELLED_MS)
  })
  dictation.silenceWatch = setInterval(endAfterSilence, SILENCE_WATCH_MS, dictation)
  showProgress(dictation)
  void startSession(dictation)
}

function endAfterSilence(dictation: Dictation): void {
  if (!isHandsFree(dictation) || Date.now() - dictation.lastSpeechAt < SILENCE_MS) return
  dictation.endedByItself = true
  void finish(dictation)
}

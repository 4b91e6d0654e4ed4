// Dictation as a whole: on, off, and what becomes of it when the application quits.

import { desktop, type QuitAttempt } from '../../platform/desktop.ts'
import type { DictationSettings } from '../../shared/contract/settings.ts'
import { delay } from '../foundation/delay.ts'
import { getDictationSettings, getOnboarded, setDictationSettings } from '../foundation/settings.ts'
import { ignoreKeys, listenForKeys } from '../foundation/system/global-keys.ts'
import { nudgePermission } from '../windows/permission-nudge.ts'
import { isQuitting } from '../windows/quitting.ts'
import { currentDictation, type Dictation, isCurrent } from './current-dictation.ts'
import { breakOff } from './endings.ts'
import { keyDown, keysLost, keyUp, tapped } from './gestures.ts'
import { COPIED, COPIED_MS, PERMISSION_MSG } from './insert-text.ts'
import { hasKeyMonitor, isKeyMonitorRunning, startKeyMonitor, stopKeyMonitor } from './key-monitor.ts'
import { ERROR_MS, hideOverlay, showEnd } from './overlay-state.ts'
import { armService } from './service-calls.ts'

const ASK_KEYS = 'Control+Space'
const TURNED_OFF = 'Dictation turned off'
const PERMISSION_MS = 5000
/** So long a quit waits for the last words of a dictation. */
const LAST_WORDS_MS = 2000
const INSERTING_MS = 50

const KEYS: Record<string, () => void> = {
  fn_down: () => keyDown('fn'),
  fn_up: () => keyUp('fn'),
  ropt_down: () => keyDown('right_option'),
  ropt_up: () => keyUp('right_option'),
  ctrl_tap: () => tapped('fix'),
  ctrl_shift_tap: () => tapped('translate'),
  permission_missing: tellPermission,
  lost: keysLost,
}

let wasPermissionTold = false
/** It ran when the application began to quit, and runs again if the user decides to stay. */
let ranBeforeQuit = false

/** Lets the keys begin dictations, where there is a program that watches them. */
export function startDictation(): void {
  const { enabled, toggleHotkey } = getDictationSettings()
  if (!enabled || isQuitting() || !hasKeys()) return
  startKeyMonitor((event) => Object.hasOwn(KEYS, event) && KEYS[event]!())
  armService(true)
  if (toggleHotkey === 'control') listenForKeys(ASK_KEYS, 'Ask by voice', () => tapped('ask'))
  else ignoreKeys(ASK_KEYS)
}

function hasKeys(): boolean {
  return process.platform === 'darwin' || hasKeyMonitor()
}

function stopDictation(): void {
  stopKeyMonitor()
  ignoreKeys(ASK_KEYS)
  armService(false)
}

/** For a service that has started again, and knows nothing of what it was told. */
export function armAgain(): void {
  if (getDictationSettings().enabled && getOnboarded() && !isQuitting() && hasKeys()) armService(true)
}

/** Stores the settings and follows them at once. */
export function applyDictationSettings(patch: Partial<DictationSettings>): DictationSettings {
  const wasOn = getDictationSettings().enabled
  const settings = setDictationSettings(patch)
  if (settings.enabled) startDictation()
  else if (wasOn) turnOff()
  return settings
}

function turnOff(): void {
  stopDictation()
  const dictation = currentDictation()
  if (!dictation) hideOverlay()
  // One that is being inserted is over in a moment.
  else if (dictation.phase !== 'inserting') {
    void breakOff(dictation, TURNED_OFF)
    showEnd('error', dictation.mode, TURNED_OFF, ERROR_MS)
  }
}

/** Lets go of keys and microphone. A quit in the middle of a dictation waits until its words are safe. */
export function leaveDictation(attempt: QuitAttempt): void {
  if (isKeyMonitorRunning() || desktop.shortcuts.isRegistered(ASK_KEYS)) {
    ranBeforeQuit = true
    stopDictation()
  }
  const dictation = currentDictation()
  if (!dictation) return
  attempt.prevent()
  void Promise.race([keepWords(dictation), delay(LAST_WORDS_MS)]).then(() => {
    // The user may have been asked about something else, and have decided to stay.
    if (isQuitting()) desktop.application.quit()
  })
}

async function keepWords(dictation: Dictation): Promise<void> {
  if (dictation.phase !== 'inserting') {
    showEnd('error', dictation.mode, COPIED, COPIED_MS)
    return breakOff(dictation, 'Ombrel was closed before this was done')
  }
  while (isCurrent(dictation)) await delay(INSERTING_MS)
}

/** The user has decided to stay after all. */
export function resumeDictation(): void {
  if (ranBeforeQuit) startDictation()
  ranBeforeQuit = false
}

function tellPermission(): void {
  if (wasPermissionTold) return
  wasPermissionTold = true
  nudgePermission(
    'dictation-ax',
    'Voice dictation is off — it needs Accessibility. Enable it in Settings → Privacy & permissions.',
  )
  const message = `Voice dictation is off — ${PERMISSION_MSG.toLowerCase()}`
  // What a running dictation has to say is more urgent.
  if (!currentDictation()) showEnd('error', 'fix', message, PERMISSION_MS)
}

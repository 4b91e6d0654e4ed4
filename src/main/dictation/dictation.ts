// Turns dictation on and off, and saves the words of a running dictation when the application quits. With dictation the
// user speaks into any application: they hold a key, and the text is typed where they are.

import { desktop } from '../../platform/desktop.ts'
import type { DictationSettings } from '../../shared/contract/settings.ts'
import { DICTATION_DEFAULTS } from '../../shared/defaults.ts'
import { ASK_KEYS } from '../../shared/global-keys.ts'
import { inTime } from '../../shared/in-time.ts'
import { textIn } from '../../shared/interface-language.ts'
import { knownFields } from '../../shared/untrusted.ts'
import { delay } from '../foundation/delay.ts'
import { changeSettings, readSetting, resolveUiLanguage } from '../foundation/settings.ts'
import { ignoreKeys, listenForKeys } from '../foundation/system/global-keys.ts'
import { nudgePermission } from '../windows/permission-nudge.ts'
import { isQuitting } from '../windows/quitting.ts'
import { currentDictation, type Dictation, isCurrent } from './current-dictation.ts'
import { endAndSaveWords } from './endings.ts'
import { controlTapped, keyDown, keyMonitorLost, keyUp } from './gestures.ts'
import { COPIED_MS } from './insert-text.ts'
import { hasKeyMonitor, isKeyMonitorRunning, startKeyMonitor, stopKeyMonitor } from './key-monitor.ts'
import { CLOSED, COPIED, NEEDS_PERMISSION, TURNED_OFF } from './messages.ts'
import { ERROR_MS, hideOverlay, showEnd } from './overlay-state.ts'
import { armService } from './service-calls.ts'

const PERMISSION_MS = 5000
/** How long a quit waits for the last words of a dictation. */
const LAST_WORDS_MS = 2000
const INSERTING_MS = 50

/** What happens at each event of the program that watches the keys. */
const KEYS: Record<string, () => void> = {
  fn_down: () => keyDown('fn'),
  fn_up: () => keyUp('fn'),
  ropt_down: () => keyDown('right_option'),
  ropt_up: () => keyUp('right_option'),
  ctrl_tap: () => controlTapped('fix'),
  ctrl_shift_tap: () => controlTapped('translate'),
  permission_missing: tellAboutPermission,
  lost: keyMonitorLost,
}

let wasToldAboutPermission = false
/**
 * Whether dictation was on when the application began to quit. If the user then cancels the quit, it is turned on
 * again.
 */
let ranBeforeQuit = false

/** Lets the user begin dictations with keys. Does nothing on a machine without the program that watches them. */
export function startDictation(): void {
  const { enabled, toggleHotkey } = readSetting('dictation')
  if (!enabled || isQuitting() || !hasKeys()) return
  startKeyMonitor((event) => Object.hasOwn(KEYS, event) && KEYS[event]!())
  armService(true)
  if (toggleHotkey === 'control')
    listenForKeys(ASK_KEYS, { en: 'Ask by voice', zh: '用语音提问' }, () => controlTapped('ask'))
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

/** To be called when the local service has restarted. It has then forgotten that it should be ready for dictations. */
export function rearmService(): void {
  if (readSetting('dictation').enabled && readSetting('onboarded') && !isQuitting() && hasKeys())
    armService(true)
}

/** Stores the settings and applies them immediately. */
export function applyDictationSettings(patch: Partial<DictationSettings>): DictationSettings {
  const wasOn = readSetting('dictation').enabled
  changeSettings({ dictation: knownFields(DICTATION_DEFAULTS, patch) })
  const settings = readSetting('dictation')
  if (settings.enabled) startDictation()
  else if (wasOn) turnOff()
  return settings
}

function turnOff(): void {
  stopDictation()
  const dictation = currentDictation()
  if (!dictation) hideOverlay()
  // A dictation whose text is already being inserted ends by itself in a moment.
  else if (dictation.phase !== 'inserting') {
    void endAndSaveWords(dictation, TURNED_OFF)
    showEnd('error', dictation.mode, TURNED_OFF, ERROR_MS)
  }
}

/** Releases the keys for a quit. */
export function stopDictationForQuit(): void {
  if (!isKeyMonitorRunning() && !desktop.shortcuts.isRegistered(ASK_KEYS)) return
  ranBeforeQuit = true
  stopDictation()
}

/** Ends the running dictation, and waits until its words are saved, but only for a moment. */
export async function saveWordsForQuit(): Promise<void> {
  const dictation = currentDictation()
  if (dictation) await inTime(LAST_WORDS_MS, saveWords(dictation))
}

async function saveWords(dictation: Dictation): Promise<void> {
  if (dictation.phase !== 'inserting') {
    showEnd('error', dictation.mode, COPIED, COPIED_MS)
    return endAndSaveWords(dictation, CLOSED)
  }
  while (isCurrent(dictation)) await delay(INSERTING_MS)
}

/** To be called when the user has cancelled a quit. */
export function resumeDictation(): void {
  if (ranBeforeQuit) startDictation()
  ranBeforeQuit = false
}

function tellAboutPermission(): void {
  if (wasToldAboutPermission) return
  wasToldAboutPermission = true
  nudgePermission(
    'dictation-ax',
    textIn(resolveUiLanguage(), {
      en: 'Voice dictation is off — it needs Accessibility. Enable it in Settings → Privacy & permissions.',
      zh: '语音听写没有打开——它需要「辅助功能」权限。请在「设置 → 隐私与权限」中允许。',
    }),
  )
  // The messages of a running dictation are more important.
  if (!currentDictation()) showEnd('error', 'fix', NEEDS_PERMISSION, PERMISSION_MS)
}

// Starts what has to wait until the user has completed the onboarding: at its end, and at each later start of Ombrel.

import { startDictation } from '../dictation/dictation.ts'
import { changeSettings, readSetting } from '../foundation/settings.ts'
import { getAccessibilityStatus } from '../foundation/system/permissions.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { startDetector } from '../recording/offers/call-detector.ts'
import { seedStarterRoutines } from '../tasks/schedules/starter-routines.ts'

/** How often to look whether the user has allowed accessibility in the system's settings. */
const ACCESSIBILITY_POLL_MS = 15_000

let hasBegun = false

export function completeOnboarding(): void {
  changeSettings({ onboarded: true })
  beginAfterOnboarding()
}

export function beginAfterOnboarding(): void {
  if (hasBegun || !readSetting('onboarded')) return
  hasBegun = true
  startDetector()
  startDictationOnceTrusted()
  tryOrLog('[onboarding] starter routines could not be seeded', seedStarterRoutines)
}

function startDictationOnceTrusted(): void {
  if (getAccessibilityStatus().accessibility === 'granted') startDictation()
  else setTimeout(startDictationOnceTrusted, ACCESSIBILITY_POLL_MS).unref()
}

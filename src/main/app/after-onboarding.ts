// What begins once the user knows Ombrel: at the end of the first tour, and at each later start.

import { errMsg } from '../../shared/text.ts'
import { getOnboarded, setOnboarded } from '../foundation/settings.ts'
import { startDetector } from '../recording/offers/call-detector.ts'
import { seedStarterRoutines } from '../tasks/schedules/starter-routines.ts'

let hasBegun = false

export function completeOnboarding(): void {
  setOnboarded()
  beginAfterOnboarding()
}

export function beginAfterOnboarding(): void {
  if (hasBegun || !getOnboarded()) return
  hasBegun = true
  startDetector()
  try {
    seedStarterRoutines()
  } catch (error) {
    console.warn('[onboarding] starter routines could not be seeded:', errMsg(error))
  }
}

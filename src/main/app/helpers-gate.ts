// Background helpers wait until the user has signed in and gone through the permissions.

import { createHook } from '../foundation/hook.ts'
import { accessibilityGranted, getPermissionsStatus } from '../foundation/permissions.ts'
import {
  getOnboarded,
  getPermissionsIdentity,
  setOnboarded,
  setPermissionsIdentity,
} from '../foundation/settings.ts'

const ACCESSIBILITY_POLL_MS = 15_000
const OWN_IDENTITY = 'ombrel'

/** Starts the helpers that need nothing more; it happens once a run. */
export const onboardingOver = createHook()
/** Starts the helpers that also read and write in other applications; it happens once a run, after `onboardingOver`. */
export const otherAppsReachable = createHook()

let hasStarted = false

export function initGatedHelpers(): void {
  if (getOnboarded()) startGatedHelpers()
}

export function onboardingCompleted(): void {
  setOnboarded()
  startGatedHelpers()
}

/**
 * Earlier versions recorded under another application's permissions. Whoever was onboarded then sees the permissions
 * screen once more, unless Ombrel has its own by now.
 */
export async function needsPermissionsRegate(): Promise<boolean> {
  if (!getOnboarded() || getPermissionsIdentity() === OWN_IDENTITY) return false
  const { mic, screen } = await getPermissionsStatus()
  if (!mic || !screen) return false
  setPermissionsIdentity(OWN_IDENTITY)
  if (mic === 'granted' && screen === 'granted') return false
  console.log(
    "[helpersGate] capture grants are not Ombrel's own yet — showing the permissions screen once more",
  )
  return true
}

function startGatedHelpers(): void {
  if (hasStarted) return
  hasStarted = true
  onboardingOver.emit()
  if (accessibilityGranted()) {
    otherAppsReachable.emit()
    return
  }
  const poll = setInterval(() => {
    if (!accessibilityGranted()) return
    clearInterval(poll)
    otherAppsReachable.emit()
  }, ACCESSIBILITY_POLL_MS)
  poll.unref()
}

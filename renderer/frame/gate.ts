import type { AppState } from '../app/store.ts'

type Known = Pick<
  AppState,
  'startupComplete' | 'authChecked' | 'localService' | 'identity' | 'everSignedIn' | 'onboarded'
>

/** What the main window shows. */
export function gate(app: Known): 'starting' | 'sign-in' | 'onboarding' | 'frame' {
  const { signedIn } = app.identity
  const { reachable } = app.localService
  // Whoever used Ombrel before starts with what the page last knew, and waits for nothing.
  const isKnownUser = app.everSignedIn && app.onboarded
  if (!isKnownUser && (!app.startupComplete || !app.authChecked)) return 'starting'
  // A service that is down can't say who is signed in: whoever used Ombrel before keeps working meanwhile.
  if (!signedIn && (reachable || !app.everSignedIn)) return 'sign-in'
  if (reachable && signedIn && !app.onboarded) return 'onboarding'
  return 'frame'
}

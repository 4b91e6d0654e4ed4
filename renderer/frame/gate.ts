import type { AppState } from '../app/store.ts'

type Known = Pick<
  AppState,
  'startupComplete' | 'authChecked' | 'localService' | 'identity' | 'everSignedIn' | 'onboarded'
>

/** Decides whether the main window shows the start screen, the sign-in, the onboarding or, as "frame", its views. */
export function gate(app: Known): 'starting' | 'sign-in' | 'onboarding' | 'frame' {
  const { signedIn } = app.identity
  const { reachable } = app.localService
  // Someone who has used Ombrel before doesn't have to wait: the page shows what it knew last.
  const isKnownUser = app.everSignedIn && app.onboarded
  if (!isKnownUser && (!app.startupComplete || !app.authChecked)) return 'starting'
  // While the local service is down, nobody knows who is signed in. Someone who was signed in before can go on working.
  if (!signedIn && (reachable || !app.everSignedIn)) return 'sign-in'
  if (reachable && signedIn && !app.onboarded) return 'onboarding'
  return 'frame'
}

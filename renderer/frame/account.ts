// Signing in and out from the sidebar. What the core announces itself, a new account among it, needs no word here.

import { serviceProblem } from '../../src/shared/service-state.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { FAILED, signInRefusal } from '../sign-in/refusal.ts'

export async function signIn(): Promise<void> {
  const answer = await ombrel.account.login().catch(() => null)
  const refusal = signInRefusal(answer)
  if (refusal) showActionToast(refusal, refusal === FAILED ? 'error' : 'warning')
  else if (answer?.relaunching) showActionToast('Switching accounts — Ombrel restarts in a moment.')
}

export async function logOut(): Promise<void> {
  const app = useApp.getState()
  const earlier = app.identity.email ?? ''
  const answer = await ombrel.account.logout().catch(() => null)
  if (answer?.reason) return showActionToast(answer.reason, 'warning')
  if (answer?.busy) {
    return showActionToast('A recording is in progress — finish it, then log out.', 'warning')
  }
  if (!answer?.ok) {
    return showActionToast(serviceProblem(app.localService) ?? "Couldn't log out — try again.", 'error')
  }
  app.markSignedOut()
  if (answer.relaunching) {
    // A sign-in that begins now would end with this run.
    useApp.setState({ startupComplete: false })
    return showActionToast('Logged out — Ombrel restarts in a moment.')
  }

  // The service may go on with another account that is stored on this machine.
  await app.refreshConnection()
  const now = await ombrel.daemon.identity().catch(() => null)
  if (now?.signedIn && now.email && now.email !== earlier) {
    showActionToast(`Logged out of ${earlier || 'account'} — now signed in as ${now.email}`, 'warning')
  }
}

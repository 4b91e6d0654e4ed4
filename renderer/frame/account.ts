// Signs the user in and out from the menu in the sidebar, and shows a toast when that fails. The core itself tells about a new
// account.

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
    // Ombrel restarts now, which would interrupt a new sign-in. So the start screen shows instead of the one for signing in.
    useApp.setState({ startupComplete: false })
    return showActionToast('Logged out — Ombrel restarts in a moment.')
  }

  // The local service may now use another account that is stored on this machine.
  await app.refreshConnection()
  const now = await ombrel.daemon.identity().catch(() => null)
  if (now?.signedIn && now.email && now.email !== earlier) {
    showActionToast(`Logged out of ${earlier || 'account'} — now signed in as ${now.email}`, 'warning')
  }
}

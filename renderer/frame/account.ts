// Signing in and out from the sidebar. What the core announces itself, a new account among it, needs no word here.

import { serviceProblem } from '../../src/shared/service-state.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'

export async function signIn(): Promise<void> {
  const answer = await ombrel.account.login().catch(() => null)
  // A newer attempt has taken over and will have its own word to say.
  if (answer?.cancelled) return
  if (answer?.reason) showActionToast(answer.reason, 'warning')
  else if (answer?.busy) showActionToast('A recording is in progress — finish it, then sign in.', 'warning')
  else if (answer?.relaunching) showActionToast('Switching accounts — Ombrel restarts in a moment.')
  else if (!answer?.ok) showActionToast("Sign-in didn't complete — try again.", 'error')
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
    return showActionToast(serviceProblem(app.daemon) ?? "Couldn't log out — try again.", 'error')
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

// Signs the user in and out from the menu in the sidebar, and shows a toast when that fails. The core itself tells about a new
// account.

import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { signInRefusal } from '../sign-in/refusal.ts'
import { languageNow } from '../ui/language.ts'

const TEXTS = {
  en: {
    switching: 'Switching accounts — Ombrel restarts in a moment.',
    recording: 'A recording is in progress — finish it, then log out.',
    failed: "Couldn't log out — the background service didn't answer. Try again.",
    loggedOut: 'Logged out — Ombrel restarts in a moment.',
    other: (earlier: string, now: string) =>
      `Logged out of ${earlier || 'account'} — now signed in as ${now}`,
  },
  zh: {
    switching: '正在切换账号——Ombrel 马上会重启。',
    recording: '正在录音——请先结束录音，再退出登录。',
    failed: '没能退出登录——后台服务没有回应。请再试一次。',
    loggedOut: '已退出登录——Ombrel 马上会重启。',
    other: (earlier: string, now: string) => `已退出 ${earlier || '原来的账号'}——现在登录的是 ${now}`,
  },
}

export async function signIn(): Promise<void> {
  const answer = await ombrel.account.login().catch(() => null)
  const refusal = signInRefusal(answer, languageNow())
  if (refusal) showActionToast(refusal.text, refusal.isFault ? 'error' : 'warning')
  else if (answer?.relaunching) showActionToast(TEXTS[languageNow()].switching)
}

export async function logOut(): Promise<void> {
  const texts = TEXTS[languageNow()]
  const app = useApp.getState()
  const earlier = app.identity.email ?? ''
  const answer = await ombrel.account.logout().catch(() => null)
  if (answer?.reason) return showActionToast(answer.reason, 'warning')
  if (answer?.busy) return showActionToast(texts.recording, 'warning')
  if (!answer?.ok) return showActionToast(texts.failed, 'error')
  app.markSignedOut()
  if (answer.relaunching) {
    // Ombrel restarts now, which would interrupt a new sign-in. So the start screen shows instead of the one for signing in.
    useApp.setState({ startupComplete: false })
    return showActionToast(texts.loggedOut)
  }

  // The local service may now use another account that is stored on this machine.
  await app.refreshConnection()
  const now = await ombrel.daemon.identity().catch(() => null)
  if (now?.signedIn && now.email && now.email !== earlier) {
    showActionToast(texts.other(earlier, now.email), 'warning')
  }
}

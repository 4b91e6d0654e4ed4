// Why a recording could not start, in words for the user. The messages that are read here come from the local service, the
// set-up of the recorder and the system, and most of them were written for developers.

import type { Texts } from '../../shared/interface-language.ts'
import { SERVICE_STATES } from '../../shared/service-state.ts'
import { errMsg } from '../../shared/text.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { hasTimedOut } from '../service/tool-client.ts'

const SLOW: Texts = {
  en: "Ombrel's recorder didn't answer in time — try again in a moment.",
  zh: 'Ombrel 的录音程序没有及时回应——过一会儿再试。',
}

export const NOT_RUNNING: Texts = {
  en: "Ombrel's background service isn't running — quit and reopen Ombrel, then try again.",
  zh: 'Ombrel 的后台服务没有运行——请退出并重新打开 Ombrel，然后再试一次。',
}

export const STILL_STARTING: Texts = {
  en: 'Ombrel is still starting — try again in a moment.',
  zh: 'Ombrel 还在启动——过一会儿再试。',
}

export const NO_CONNECTION: Texts = {
  en: "You're offline — Ombrel needs a connection to transcribe. Reconnect and start again.",
  zh: '没有网络——Ombrel 需要联网才能转写。连上网络后再开始。',
}

export const NOT_ALLOWED: Texts = {
  en: 'Allow the microphone and system audio (Settings → Privacy & permissions), then try again.',
  zh: '请允许使用麦克风和系统声音（设置 → 隐私与权限），然后再试一次。',
}

const TEXTS: [about: RegExp, texts: Texts][] = [
  [
    /\[errno \d+\]|\.ombrel\/data\//i,
    {
      en: "Ombrel couldn't create this meeting's folder on your Mac — quit and reopen Ombrel, then try again.",
      zh: 'Ombrel 没能在这台 Mac 上建立会议文件夹——请退出并重新打开 Ombrel，然后再试一次。',
    },
  ],
  [/background service/i, NOT_RUNNING],
  // Such a message goes on with the beginning of the answer, in which any word may stand.
  [/\bHTTP (?!401|403)\d{3}/, STILL_STARTING],
  [/^offline/i, NO_CONNECTION],
  [
    /sign|auth|identity|401|403/i,
    { en: "You're signed out — sign in and try again.", zh: '你已退出登录——登录后再试一次。' },
  ],
  [
    /\buv\b|venv|python|runtime/i,
    {
      en: "Ombrel couldn't finish setting up its recorder (a one-time download) — check your connection and try again.",
      zh: 'Ombrel 没能装好录音程序（只需下载一次）——检查网络后再试一次。',
    },
  ],
  [/time ?out|timed ?out|abort|didn't answer/i, SLOW],
  [/http|reach|connect|econn|fetch|offline|endpoint/i, STILL_STARTING],
  [/mic|screen|permission|capture|tcc|grant|helper/i, NOT_ALLOWED],
]

const UNKNOWN: Texts = { en: "Couldn't start — try again.", zh: '没能开始——再试一次。' }

/** Returns the error that tells the user why a start has failed. What another program has said stays its message. */
export function startFailure(error: unknown): ErrorForUser {
  const message = errMsg(error)
  if (hasTimedOut(error)) return new ErrorForUser(SLOW, { message })
  // That the local service is offline doesn't tell somebody who wants to record what to do.
  const isExplained = error instanceof ErrorForUser && error.texts !== SERVICE_STATES.offline
  return isExplained ? error : new ErrorForUser(textsFor(message), { message })
}

function textsFor(said: string): Texts {
  if (!said) return UNKNOWN
  const known = TEXTS.find(([about]) => about.test(said))
  if (known) return known[1]
  // Such a message was written for users.
  if (/^(?:couldn't|ombrel)/i.test(said)) {
    return { en: said.slice(0, 160), zh: '没能开始录音——过一会儿再试。' }
  }
  return { en: `Couldn't start: ${said.slice(0, 90)}`, zh: `没能开始：${said.slice(0, 90)}` }
}

/** Returns what the user reads about a failed start, in the language of the interface. */
export function startFailureText(error: unknown): string {
  return startFailure(error).texts[resolveUiLanguage()]
}

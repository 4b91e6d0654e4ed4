// Why a recording could not start, in words for the user. The original messages come from the local service, the set-up of the
// recorder and the system, and most of them were written for developers.

import { type InterfaceLanguage, type Texts, textIn } from '../interface-language.ts'
import { SERVICE_STATES } from '../service-state.ts'

/**
 * A function is used where the text contains the original message, or a part of it.
 */
type FailureText = string | ((message: string) => string)

/**
 * Shared by the rule for a background service that timed out and by the general rule for timeouts
 * further down.
 */
const SLOW: Texts = {
  en: "Ombrel's recorder didn't answer in time — try again in a moment.",
  zh: 'Ombrel 的录音程序没有及时回应——过一会儿再试。',
}

/**
 * The first pattern that matches decides, so narrow rules must stay above broad ones. "Background
 * service timed out" has to come before "background service", and "HTTP 502" before the rule that
 * looks for "auth" anywhere. "HTTP 401" and "HTTP 403" are left out of the HTTP rule and so reach
 * the one about signing in. The patterns have no "g" flag: with it, `test` would remember its
 * position between calls.
 */
const TEXTS: [about: RegExp, texts: Texts<FailureText>][] = [
  [/already recording/i, { en: (message) => message, zh: '已经在录音了——会议窗口开着。' }],
  [/already starting/i, { en: (message) => message, zh: '录音正在开始——稍等一下。' }],
  [/changing accounts/i, { en: (message) => message, zh: 'Ombrel 正在切换账号——过一会儿再试。' }],
  [
    /\[errno \d+\]|\.ombrel\/data\//i,
    {
      en: "Ombrel couldn't create this meeting's folder on your Mac — quit and reopen Ombrel, then try again.",
      zh: 'Ombrel 没能在这台 Mac 上建立会议文件夹——请退出并重新打开 Ombrel，然后再试一次。',
    },
  ],
  [/service is still starting/i, { en: (message) => message, zh: SERVICE_STATES.starting.zh }],
  [/background service timed out/i, SLOW],
  [/background service/i, SERVICE_STATES.offline],
  // Such a message goes on with the beginning of the answer, in which any word may stand.
  [/\bHTTP (?!401|403)\d{3}/, SERVICE_STATES.offline],
  [
    /^offline/i,
    {
      en: "You're offline — Ombrel needs a connection to transcribe. Reconnect and start again.",
      zh: '没有网络——Ombrel 需要联网才能转写。连上网络后再开始。',
    },
  ],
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
  [/http|reach|connect|econn|fetch|offline|endpoint/i, SERVICE_STATES.offline],
  [
    /mic|screen|permission|capture|tcc|grant|helper/i,
    {
      en: 'Allow the microphone and system audio (Settings → Privacy & permissions), then try again.',
      zh: '请允许使用麦克风和系统声音（设置 → 隐私与权限），然后再试一次。',
    },
  ],
  [
    /^(?:couldn't|recording didn't|ombrel)/i,
    { en: (message) => message.slice(0, 160), zh: '没能开始录音——过一会儿再试。' },
  ],
  [
    /./s,
    {
      // The cut applies to the message alone, so the whole text has at most 16 + 90 characters.
      en: (message) => `Couldn't start: ${message.slice(0, 90)}`,
      zh: (message) => `没能开始：${message.slice(0, 90)}`,
    },
  ],
]

/**
 * Reached with an empty message: the last pattern, with its "s" flag, matches every other string,
 * even a lone line break.
 */
const UNKNOWN: Texts<FailureText> = { en: "Couldn't start — try again.", zh: '没能开始——再试一次。' }

/**
 * Finds the first rule for the message, takes its text in the language asked for, and falls back
 * to `UNKNOWN` when no rule matches.
 */
export function startFailureText(message: string, language: InterfaceLanguage = 'en'): string {
  const text = textIn(language, TEXTS.find(([about]) => about.test(message))?.[1] ?? UNKNOWN)
  // A function gets the full message and does its own shortening.
  return typeof text === 'string' ? text : text(message)
}

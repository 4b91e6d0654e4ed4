import type { AccountResult } from '../../src/shared/contract/account.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'

const TEXTS = {
  en: {
    recording: 'A recording is in progress — finish it, then sign in.',
    failed: "Sign-in didn't complete — try again.",
  },
  zh: { recording: '正在录音——请先结束录音，再登录。', failed: '登录没有完成——请再试一次。' },
}

export interface Refusal {
  text: string
  /** Something went wrong. Otherwise the user only has to do something first. */
  isFault: boolean
}

/** Says why a sign-in has failed. Returns null if it succeeded, or if the user has started a new one instead. */
export function signInRefusal(answer: AccountResult | null, language: InterfaceLanguage): Refusal | null {
  if (answer?.ok || answer?.cancelled) return null
  if (answer?.reason) return { text: answer.reason, isFault: false }
  const { recording, failed } = TEXTS[language]
  return answer?.busy ? { text: recording, isFault: false } : { text: failed, isFault: true }
}

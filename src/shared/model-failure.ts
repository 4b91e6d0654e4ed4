// Why a language model gave no answer, in words for the user.

import type { InterfaceLanguage } from './interface-language.ts'
import { SERVICE_STATES } from './service-state.ts'
import { errMsg } from './text.ts'

/** For each kind of failure, what happened and what the user can do about it. */
export const MODEL_FAILURES = {
  auth: { en: "You're signed out — sign in and try again.", zh: '你已退出登录——登录后再试一次。' },
  busy: {
    en: "That's a lot of requests at once — give it a minute and try again.",
    zh: '一下子请求太多了——等一分钟再试。',
  },
  allowance: {
    en: "Your account's AI allowance is used up — try again when it has renewed.",
    zh: '你账号的 AI 额度用完了——等额度更新后再试。',
  },
  payment: {
    en: 'Your Ombrel account has an unpaid bill — settle it, then try again.',
    zh: '你的 Ombrel 账号有一笔账单没付——付清后再试。',
  },
  /** The user has named a server of their own for the model. */
  server: {
    en: "Your model server can't answer — check that it runs, and that its address, model and key are right, then try again.",
    zh: '你的模型服务器没法回答——看下它是否在运行，地址、模型和密钥对不对，然后再试一次。',
  },
  service: SERVICE_STATES.offline,
  disk: {
    en: 'The disk is full — free some space, then try again.',
    zh: '磁盘满了——清理出一些空间后再试一次。',
  },
  network: {
    en: "Couldn't reach the assistant — check your connection and try again.",
    zh: '连不上助理——检查网络后再试一次。',
  },
  error: { en: 'The assistant hit an error — try again.', zh: '助理出错了——再试一次。' },
}

export type ModelFailure = keyof typeof MODEL_FAILURES

/** The error for a page that has asked a model. A page gets only the message, so that is a code. */
export function modelError(failure: ModelFailure | 'too_long'): Error {
  return new Error(`model:${failure}`)
}

const codeOf = (error: unknown) => /(?:^|\s)model:(\w+)$/.exec(errMsg(error))?.[1] ?? ''

/** Whether the request was longer than the model can read. */
export function isTooLong(error: unknown): boolean {
  return codeOf(error) === 'too_long'
}

export function modelErrorText(error: unknown, language: InterfaceLanguage): string {
  const code = codeOf(error)
  return MODEL_FAILURES[Object.hasOwn(MODEL_FAILURES, code) ? (code as ModelFailure) : 'error'][language]
}

const SUMMARY_AFTER_SIGN_IN = {
  en: 'Sign in to Ombrel to generate the summary — the recording is fully intact.',
  zh: '录音没有丢。你已退出登录——登录后就会写纪要。',
}
const SUMMARIZER_FAILED = {
  en: "Couldn't generate the summary — the recording is intact, the summarizer just failed. Usually a brief network hiccup.",
  zh: '没能写成纪要——录音没有丢，只是写纪要时出了错，多半是网络一时不通。',
}

/** What the page of a meeting shows in place of a summary that couldn't be written. */
export function noSummaryText(failure: ModelFailure, language: InterfaceLanguage): string {
  // Whoever signs in need not try again: the summary is then written by itself.
  if (failure === 'auth') return SUMMARY_AFTER_SIGN_IN[language]
  if (failure === 'network' || failure === 'error') return SUMMARIZER_FAILED[language]
  const reason = MODEL_FAILURES[failure][language]
  if (language === 'zh') return `录音没有丢，只是纪要没写成。${reason}`
  return `Couldn't generate the summary — the recording is intact. ${reason}`
}

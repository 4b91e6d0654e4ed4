// Why a language model gave no answer, in words for the user. The errors themselves come from the gateway, the local service
// and the network, and were written for developers.

import type { InterfaceLanguage } from './interface-language.ts'
import { SERVICE_STATES } from './service-state.ts'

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

const STATUSES: Record<string, ModelFailure> = { 401: 'auth', 402: 'payment', 403: 'auth', 429: 'busy' }

const WORDS: [about: RegExp, failure: ModelFailure][] = [
  [/background service/i, 'service'],
  [/disk is full|ENOSPC/i, 'disk'],
  [/\b429\b|rate limit/i, 'busy'],
  [/\b401\b|sign.?in\b|signed out|unauthori[sz]ed|authentication/i, 'auth'],
  [/fetch failed|network|timeout|timed out|abort/i, 'network'],
]

export function modelFailure(message: string): ModelFailure {
  const status = /\bHTTP (\d{3})\b/.exec(message)?.[1]
  // When an allowance is used up, the gateway answers with different statuses, but its message always says so.
  if (!(status && STATUSES[status] === 'auth') && /quota|allowance/i.test(message)) return 'allowance'
  // A status is more reliable than the words after it: a 400 may well mention an "auth header".
  if (status) return STATUSES[status] ?? 'error'
  return WORDS.find(([about]) => about.test(message))?.[1] ?? 'error'
}

const TOO_LONG =
  /context.?(?:length|window|size)|too many tokens|input (?:length|token)|(?:prompt|input|request|messages?|content|payload|entity) (?:is |are |was )?too (?:long|large)|reduce the length/i

/** Whether a model has refused a request because it is longer than the model can read. */
export function isTooLong(message: string): boolean {
  const status = /\bHTTP (\d{3})\b/.exec(message)?.[1]
  return status === '413' || ((status === '400' || status === '422') && TOO_LONG.test(message))
}

/** What the page of a meeting shows in place of a summary that couldn't be written. */
export function noSummaryText(failure: ModelFailure, language: InterfaceLanguage): string {
  const reason = MODEL_FAILURES[failure][language]
  if (language === 'zh') return `录音没有丢，只是纪要没写成。${reason}`
  return `The recording is safe, but its summary couldn't be written. ${reason}`
}

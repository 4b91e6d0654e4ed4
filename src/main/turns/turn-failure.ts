// What the user reads in the chat when the assistant could not answer.

import type { Texts } from '../../shared/interface-language.ts'
import { MODEL_FAILURES, type ModelFailure } from '../../shared/model-failure.ts'
import { AnswerTooSlow } from '../gateway/gateway.ts'
import { ModelRefusal, modelFailure } from '../gateway/model-failure.ts'
import { isNetworkError } from '../gateway/online.ts'

export const CANCELLED: Texts = { en: 'Cancelled.', zh: '已取消。' }

const TOO_SLOW: Texts = {
  en: 'That one ran long and I stopped it — try a smaller ask, or just run it again.',
  zh: '这个任务跑得有点久，我先停下了——试试把要求拆小一点，或者再来一次。',
}

const FAILURES: Record<ModelFailure, Texts> = {
  ...MODEL_FAILURES,
  service: {
    en: "I can't answer while Ombrel's background service is offline — try again in a minute, or reopen Ombrel if it stays away.",
    zh: 'Ombrel 的后台服务没有运行，我暂时没法回答——过一分钟再试；还不行就重新打开 Ombrel。',
  },
  network: {
    en: "Couldn't reach the AI service just now — check your connection and sign-in, then try again.",
    zh: '刚才连不上 AI 服务——看下网络和登录状态，然后再试一次就好。',
  },
  error: {
    en: "That didn't go through — a hiccup on my side. Send it again; if it still fails, tell me what you're after in different words.",
    zh: '这一步没成功，我这边出了点小状况——再发一次就好；还不行的话换个说法告诉我你要什么。',
  },
}

export function turnFailure(error: unknown): Texts {
  return knownReason(error) ?? FAILURES[modelFailure(error)]
}

/** The text for a failure with a known reason, such as an unpaid bill. Null for a network error or an unknown one. */
export function knownReason(error: unknown): Texts | null {
  const isTooSlow = error instanceof ModelRefusal ? error.isTooSlow : error instanceof AnswerTooSlow
  if (isTooSlow) return TOO_SLOW
  const failure = modelFailure(error)
  return failure === 'network' || failure === 'error' ? null : FAILURES[failure]
}

/** Whether the model refused what it was sent, such as a picture, and would refuse it again. */
export function wasRefused(error: unknown): boolean {
  return error instanceof ModelRefusal && error.failure === 'error' && error.status <= 501
}

/** Whether another try in a few minutes may succeed without the user doing anything. */
export function mayPass(error: unknown): boolean {
  return isNetworkError(error) || ['service', 'server'].includes(modelFailure(error))
}

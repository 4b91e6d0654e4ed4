// Why a language model gave no answer, in words for the user. The errors that tell it come from the gateway, the local
// service and the network, and were written for developers.

import { SERVICE_OFFLINE } from './service-state.ts'

/** What happened and what to do about it. */
export const MODEL_FAILURES = {
  auth: "You're signed out — sign in and try again.",
  busy: "That's a lot of requests at once — give it a minute and try again.",
  allowance: "Your account's AI allowance is used up — try again when it has renewed.",
  payment: 'Your Ombrel account has an unpaid bill — settle it, then try again.',
  service: SERVICE_OFFLINE,
  disk: 'The disk is full — free some space, then try again.',
  network: "Couldn't reach the assistant — check your connection and try again.",
  error: 'The assistant hit an error — try again.',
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
  // The gateway refuses with one status or another when an allowance is used up, and always says so.
  if (!(status && STATUSES[status] === 'auth') && /quota|allowance/i.test(message)) return 'allowance'
  // A status says more than the words after it: a 400 may well speak of an "auth header".
  if (status) return STATUSES[status] ?? 'error'
  return WORDS.find(([about]) => about.test(message))?.[1] ?? 'error'
}

const TOO_LONG =
  /context.?(?:length|window|size)|too many tokens|input (?:length|token)|(?:prompt|input|request|messages?|content|payload|entity) (?:is |are |was )?too (?:long|large)|reduce the length/i

/** Whether a model has refused what it was asked because it is more than it can read. */
export function isTooLong(message: string): boolean {
  const status = /\bHTTP (\d{3})\b/.exec(message)?.[1]
  return status === '413' || ((status === '400' || status === '422') && TOO_LONG.test(message))
}

/** What stands in the place of a meeting's summary. */
export function noSummaryText(failure: ModelFailure): string {
  return `The recording is safe, but its summary couldn't be written. ${MODEL_FAILURES[failure]}`
}

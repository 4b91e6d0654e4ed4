// Recognises what an agent says when it can't work before the user has done something, or before its quota is back. Agents
// say this in place of an answer, each in its own words.

import { excerpt } from '../../../shared/text.ts'
import { parseQuotaText } from '../../agents/quota-text.ts'

export type AgentProblem =
  /** `back` is when the agent can work again, in its own words; it may be empty. */
  | { kind: 'quota'; back: string; resetsAt: number | null }
  /** `needs` is the version that it needs at least; it may be empty. */
  | { kind: 'outdated'; needs: string }
  | { kind: 'login'; hasExpired: boolean }

/** An answer that is longer speaks of something else as well. */
const MOST_CHARS = 1200
const READ_CHARS = 600

const BACK = /\b(?:resets?(?: at| in)?|try again (?:at|in)) ([^.\n]{1,30})/i
const OUTDATED = /version (\d+\.\d+\.\d+) or newer is required|requires a newer version/i
const SIGNED_OUT =
  /oauth session expired|could not be refreshed|please run \/login|not logged in|not authenticated|invalid api key/i

/** Reads the reason why an agent has failed. */
export function problemIn(failure: string): AgentProblem | null {
  const words = excerpt(failure, 0, READ_CHARS)
  const outdated = OUTDATED.exec(words)
  if (outdated) return { kind: 'outdated', needs: outdated[1] ?? '' }
  const limit = parseQuotaText(words)
  if (limit) return { kind: 'quota', back: BACK.exec(words)?.[1]?.trim() ?? '', ...limit }
  return SIGNED_OUT.test(words) ? { kind: 'login', hasExpired: true } : null
}

const NOTICE =
  /^[^\p{L}\p{N}]{0,20}(?:error[: ]{1,3})?(?:you(?:['’]ve| have) (?:hit|reached|exceeded)|(?:session|usage|rate)[ -]?limit (?:hit|reached|exceeded)|too many requests|out of (?:credits|quota)|quota exceeded|oauth session expired|please run \/login|not logged in|not authenticated|invalid api key|[^\n]{0,40}version [\d.]{1,20} or newer is required)/iu

/**
 * Reads an answer of an agent that can't mark its errors as such. Only a text that begins as such a message does counts:
 * an answer may well be about the rate limits of some service.
 */
export function problemInPlaceOfAnswer(answer: string): AgentProblem | null {
  return answer.length < MOST_CHARS && NOTICE.test(answer) ? problemIn(answer) : null
}

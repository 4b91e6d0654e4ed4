// Why an agent has brought no answer. What the agents themselves say about it, each in its own words, is read here alone.

import { excerpt } from '../../../shared/text.ts'
import { parseQuotaText } from './quota-text.ts'

export type FailureReason =
  /** `back` is when the agent can work again, in its own words; it may be empty. */
  | { kind: 'quota'; back: string; resetsAt: number | null }
  /** `needs` is the version that it needs at least; it may be empty. */
  | { kind: 'outdated'; needs: string }
  | { kind: 'login'; hasExpired: boolean }
  /** Google has retired the older Gemini program. */
  | { kind: 'retired' }
  /** The system has refused the fence (see `agents/limits/fence.ts`). The caller can run the agent again without it. */
  | { kind: 'fence' }
  /** The agent wasn't started: it may only read the folder, and nothing but the fence could hold it to that. */
  | { kind: 'unfenced' }
  /**
   * Claude Code may run commands, but only in a sandbox for which programs are missing (see
   * `agents/limits/claude-confinement.ts`).
   */
  | { kind: 'sandbox' }
  | { kind: 'timeout'; minutes: number }
  | { kind: 'permission'; wanted: Wanted }
  | { kind: 'other' }

/** What an agent wanted to do when it had no permission. A tool is one of the connected tool servers. */
export type Wanted = 'command' | 'tool' | 'other'

/** The message is for logs. */
export class AgentFailure extends Error {
  readonly reason: FailureReason

  constructor(reason: FailureReason, message: string) {
    super(message)
    this.reason = reason
  }
}

/** Messages of agents when nobody is signed in. */
export const LOGIN_WALL = new RegExp(
  [
    'not (?:logged|signed) in|not authenticated|login required',
    'please (?:run|sign in|log in|authenticate)',
    'unauthori[sz]ed|authentication (?:required|failed|needed)',
    'no api key|invalid api key|oauth session expired|could not be refreshed',
    'run.{0,24}(?:/login|login|auth)\\b',
    'sign in (?:to|at) https?://',
  ].join('|'),
  'i',
)

/** An answer that is longer speaks of something else as well. */
const MOST_CHARS = 1200
const READ_CHARS = 600

const BACK = /\b(?:resets?(?: at| in)?|try again (?:at|in)) ([^.\n]{1,30})/i
const OUTDATED = /version (\d+\.\d+\.\d+) or newer is required|requires a newer version/i
const EXPIRED =
  '(?:token|session|login) (?:(?:has|is|was) )?(?:been )?(?:expired|revoked)(?: and could not be refreshed)?'
const SIGNED_OUT = new RegExp(
  `${EXPIRED}|could not be refreshed|please run /login|not logged in|not authenticated|invalid api key`,
  'i',
)
/** Cursor Agent doesn't work in a folder that it doesn't know, and may end as if that were its answer. */
const UNTRUSTED = /workspace trust required/i

/** Reads an error message of an agent. */
export function problemIn(failure: string): FailureReason | null {
  const words = excerpt(failure, 0, READ_CHARS)
  const outdated = OUTDATED.exec(words)
  if (outdated) return { kind: 'outdated', needs: outdated[1] ?? '' }
  const limit = parseQuotaText(words)
  if (limit) return { kind: 'quota', back: BACK.exec(words)?.[1]?.trim() ?? '', ...limit }
  if (SIGNED_OUT.test(words)) return { kind: 'login', hasExpired: true }
  return UNTRUSTED.test(words) ? { kind: 'other' } : null
}

const NOTICE =
  /^[^\p{L}\p{N}]{0,20}(?:error[: ]{1,3})?(?:you(?:['’]ve| have) (?:hit|reached|exceeded)|(?:claude (?:ai )?)?(?:(?:session|usage|rate|weekly|\d{1,2}-hour)[ -]?)?limit (?:hit|reached|exceeded)|too many requests|out of (?:credits|quota)|quota exceeded|workspace trust required|[^\n]{0,40}version [\d.]{1,20} or newer is required)/iu

const CANT_SIGN_IN = [
  `(?:(?:your|provided|oauth|access|authentication) ){0,3}${EXPIRED}`,
  'your (?:access token|authentication session) could not be refreshed[^\\n.]{0,80}',
  'please run /login|not logged in|not authenticated|invalid api key',
].join('|')
const ASKS_FOR_IT = '(?:please (?:obtain|run|log|sign|try)|run /login|log in again)\\b[^\\n]{0,200}'
/** Such a message says nothing else: "Not logged in users see the new page" is an answer. */
const SIGN_IN_NOTICE = new RegExp(
  `^[^\\p{L}\\p{N}]{0,20}(?:error[: ]{1,3})?(?:failed to authenticate[.:] )?(?:api error: \\d{3} (?:\\{[^·\\n]{0,300}· )?)?(?:${CANT_SIGN_IN})(?:[ .·]{1,3}${ASKS_FOR_IT})?\\.?$`,
  'iu',
)

/**
 * Reads what an agent has printed as its answer. Only a text that begins as such a message does counts:
 * an answer may well be about the rate limits of some service.
 */
export function problemInPlaceOfAnswer(answer: string): FailureReason | null {
  if (answer.length >= MOST_CHARS) return null
  if (SIGN_IN_NOTICE.test(answer.trim())) return { kind: 'login', hasExpired: true }
  return NOTICE.test(answer) ? problemIn(answer) : null
}

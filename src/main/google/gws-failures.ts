// Reads what went wrong in a call of the Google tool.

import { type Texts, textIn } from '../../shared/interface-language.ts'
import { inOneLine } from '../../shared/text.ts'
import { isRecord, parsedJson, record, text } from '../../shared/untrusted.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { nextClient } from './client-file.ts'
import { CONSOLE_HOSTS } from './console-pages.ts'
import * as texts from './failure-texts.ts'
import { findGoogleLink } from './google-links.ts'
import type { GwsRunResult } from './gws-tool.ts'

export type FailureKind =
  | 'missing'
  | 'timeout'
  /** The service isn't turned on in the Google project of the client. */
  | 'api-off'
  /** The user hasn't allowed Ombrel to use the service. */
  | 'no-scope'
  | 'expired'
  | 'not-found'
  | 'network'
  | 'other'

export interface GwsFailure {
  kind: FailureKind
  /** What Google and the tool have said about it, without links. */
  message: string
  /** The page on which the service can be turned on. */
  enableUrl?: string
}

const API_OFF = /accessNotConfigured|has not been used in project|is disabled\b|SERVICE_DISABLED/i
const NO_SCOPE = /insufficient|scope/i
const ENDED = /invalid_grant|token has been expired/i
const NO_NETWORK =
  /dns|ENOTFOUND|ECONNREFUSED|connect refused|connect reset|connection refused|connection reset|connection failure|error sending request|network|proxy/i
/** The local service has called the tool at the same moment, and both have got a new access token. */
const COLLIDED = /error while setting token/i
const BLOCKED =
  /access_blocked|has not completed|not completed the google verification|unverified|admin_policy_enforced|org_internal/i
const CANCELLED = /access_denied|declined|cancel/i

/** When a sign-in begins, the tool prints a long link that contains words such as "scope" and "redirect_uri". */
const withoutLinks = (said: string) => said.replace(/https?:\S+/g, '')

/** Returns Google's own refusal, which the tool prints as JSON; null when there is none. */
function apiError(stdout: string): { code: unknown; message: string; reason: string } | null {
  const { error } = record(parsedJson(stdout))
  return isRecord(error)
    ? { code: error.code, message: text(error.message), reason: text(error.reason) }
    : null
}

export function classifyFailure({ code, stdout, stderr, failure }: GwsRunResult): GwsFailure {
  const error = apiError(stdout)
  const printed = `${error?.message ?? ''}\n${stderr}`
  const message = withoutLinks(printed)
  const said = `${message}\n${error?.reason ?? ''}`
  const kind = failure ?? kindOf(said, code, error?.code)
  const enableUrl =
    kind === 'api-off' ? findGoogleLink(printed, CONSOLE_HOSTS, ['/apis/api/', '/apis/library/']) : undefined
  return { kind, message, enableUrl }
}

/** `exitCode` is that of the tool, and `status` that of Google's answer. */
function kindOf(said: string, exitCode: number, status: unknown): FailureKind {
  if (API_OFF.test(said)) return 'api-off'
  if (status === 403 && NO_SCOPE.test(said)) return 'no-scope'
  // The tool ends with 2, and reports 401, whenever it can't renew the sign-in, as on a machine that has just woken up.
  if (exitCode === 2 && COLLIDED.test(said)) return 'other'
  if (exitCode === 2 && NO_NETWORK.test(said) && !ENDED.test(said)) return 'network'
  if (exitCode === 2 || status === 401 || ENDED.test(said) || /authError/i.test(said)) return 'expired'
  if (status === 404) return 'not-found'
  return exitCode === 4 || NO_NETWORK.test(said) ? 'network' : 'other'
}

const BY_KIND: Partial<Record<FailureKind, Texts>> = {
  missing: texts.NO_TOOL,
  'api-off': texts.API_OFF,
  'no-scope': texts.NOT_ALLOWED,
  network: texts.NO_NETWORK,
}

/** Returns the sentence for the user after a failed sign-in. */
export function gwsErrorCopy(result: GwsRunResult): string {
  return textIn(resolveUiLanguage(), whyNotSignedIn(result))
}

export function whyNotSignedIn(result: GwsRunResult): Texts {
  const { kind, message } = classifyFailure(result)
  const client = nextClient()
  if (kind === 'timeout') return texts.NEVER_CAME_BACK[client]
  if (/No OAuth client configured|client_secret\.json/i.test(message)) return texts.CLIENT_MISSING
  const known = BY_KIND[kind]
  if (known) return known
  // The tool ends with the same exit code when the user cancels the sign-in and when it has expired, so the words come first.
  if (BLOCKED.test(message)) return texts.BLOCKED[client]
  if (CANCELLED.test(message)) return texts.CANCELLED
  if (/(?:invalid|unauthorized|deleted)_client/i.test(message)) return texts.CLIENT_REJECTED
  if (/redirect_uri/i.test(message)) return texts.WRONG_TYPE
  return kind === 'expired' ? texts.EXPIRED : texts.UNKNOWN
}

/** What opens an account: codes, tokens and secrets, and the password in the address of a proxy. */
const SECRET =
  /\b(?:ya29\.|1\/\/|4\/|GOCSPX-)[\w./-]+|([?&]code=|Bearer\s|(?:token|secret)["']?\s*[=:]\s*["']?)[^\s"'&,}]+|(:\/\/)[^\s/@]+(?=@)/gi

/** Returns what the tool has said in a form for the log: in one line and without secrets. */
export function forLog(said: string): string {
  return inOneLine(said.replace(SECRET, (_, name = '', scheme = '') => `${name}${scheme}<secret>`))
}

/** Returns why a call has failed, for the log. Beside the reason, the tool may print what doesn't matter. */
export function reasonForLog({ stdout, stderr }: GwsRunResult): string {
  return forLog(withoutLinks(apiError(stdout)?.message || stderr.trim() || stdout))
}

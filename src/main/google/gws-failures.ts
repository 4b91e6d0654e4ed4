// Reads what went wrong in a call of the Google tool.

import { inOneLine } from '../../shared/text.ts'
import { isRecord, parsedJson, record, text } from '../../shared/untrusted.ts'
import { clientSource } from './client-file.ts'
import { CONSOLE_HOSTS } from './console-pages.ts'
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
  /** What Google and the tool have said about it. */
  message: string
  /** The page on which the service can be turned on. */
  enableUrl?: string
}

const API_OFF = /accessNotConfigured|has not been used in project|is disabled\b|SERVICE_DISABLED/i
const NO_SCOPE = /insufficient|scope/i
const EXPIRED = /invalid_grant|token has been expired|authError/i
const NO_NETWORK =
  /dns|ENOTFOUND|ECONNREFUSED|connect refused|connect reset|connection refused|connection reset|network|proxy/i
const BLOCKED =
  /access_blocked|has not completed|not completed the google verification|unverified|admin_policy_enforced|org_internal/i
export const CANCELLED = /access_denied|declined|cancel/i

/** Returns Google's own refusal, which the tool prints as JSON; null when there is none. */
function apiError(stdout: string): { code: unknown; message: string; reason: string } | null {
  const { error } = record(parsedJson(stdout))
  return isRecord(error)
    ? { code: error.code, message: text(error.message), reason: text(error.reason) }
    : null
}

export function classifyFailure({ code, stdout, stderr }: GwsRunResult): GwsFailure {
  const error = apiError(stdout)
  const message = `${error?.message ?? ''}\n${stderr}`
  const said = `${message}\n${error?.reason ?? ''}`
  const kind = ((): FailureKind => {
    if (code === -1 && stderr.includes('missing')) return 'missing'
    if (stderr.includes('[timeout]')) return 'timeout'
    if (API_OFF.test(said)) return 'api-off'
    if (error?.code === 403 && NO_SCOPE.test(said)) return 'no-scope'
    if (code === 2 || error?.code === 401 || EXPIRED.test(said)) return 'expired'
    if (error?.code === 404) return 'not-found'
    if (code === 4 || NO_NETWORK.test(said)) return 'network'
    return 'other'
  })()
  const enableUrl =
    kind === 'api-off' ? findGoogleLink(message, CONSOLE_HOSTS, ['/apis/api/', '/apis/library/']) : undefined
  return { kind, message, enableUrl }
}

const BY_KIND: Partial<Record<FailureKind, string>> = {
  missing:
    "This build of Ombrel doesn't include the Google Workspace engine yet — update Ombrel and try again.",
  'api-off': "That Google API isn't turned on in your project yet — the setup guide can open the right page.",
  'no-scope': "Ombrel wasn't granted access to that service — reconnect Google Workspace and allow it.",
  network:
    "Can't reach Google right now. If you're behind a proxy, set it in Settings → Google Workspace and try again.",
}

const TIMEOUT = {
  bundled:
    'The Google page never came back to Ombrel. If it said "Access blocked", that is on our side (Ombrel\'s Google review) — tell us and we\'ll sort it; if it said "unverified", choose Advanced → continue. Otherwise just start again and finish the Google page within a few minutes.',
  own: 'The Google page never came back to Ombrel. If it said "Access blocked" or "unverified", open the Audience page, set the app to Testing and add your own address under Test users, then sign in again. Otherwise just start again and finish the Google page within a few minutes.',
}

const REFUSED_APP = {
  bundled:
    "Google blocked the sign-in on Ombrel's side (our app review is still in progress) — tell us and we'll sort it out.",
  own: 'Google blocked the sign-in: the app is unverified. On the Audience page set the app to Testing and add your own address under Test users, then sign in again (a Testing app asks you to sign in again every 7 days).',
}

/** Returns the sentence for the user after a failed sign-in. */
export function gwsErrorCopy(result: GwsRunResult): string {
  const { kind, message } = classifyFailure(result)
  const client = clientSource() === 'bundled' ? 'bundled' : 'own'
  if (kind === 'timeout') return TIMEOUT[client]
  if (kind !== 'missing' && /No OAuth client configured|client_secret\.json/i.test(message)) {
    return 'The Google client JSON is missing or unreadable — download it again from your Cloud project (OAuth client → Desktop app) and import it.'
  }
  const known = BY_KIND[kind]
  if (known) return known
  // The tool ends with the same exit code when the user cancels the sign-in and when it has expired, so the words come first.
  if (BLOCKED.test(message)) return REFUSED_APP[client]
  if (CANCELLED.test(message)) return 'Sign-in was cancelled on the Google page — nothing changed.'
  if (/invalid_client|unauthorized_client/i.test(message)) {
    return 'Google rejected the client JSON. Re-download it from your Cloud project (OAuth client → Desktop app) and import it again.'
  }
  if (/redirect_uri/i.test(message)) {
    return 'That client is not a "Desktop app" type — create one of that type in Google Cloud and import its JSON.'
  }
  if (kind === 'expired') {
    return 'Your Google sign-in has expired — reconnect Google Workspace. Your notes are untouched.'
  }
  return "Couldn't finish connecting Google Workspace — try once more; if it keeps failing, send us the last few lines from Settings → Diagnostics."
}

/** What opens an account: codes, tokens and secrets. */
const SECRET =
  /\b(?:ya29\.|1\/\/|4\/|GOCSPX-)[\w./-]+|([?&]code=|(?:token|secret)["']?\s*[=:]\s*["']?)[^\s"'&,}]+/gi

/** Returns what the tool has said in a form for the log: in one line and without secrets. */
export function forLog(said: string): string {
  return inOneLine(said.replace(SECRET, (_, name = '') => `${name}<secret>`))
}

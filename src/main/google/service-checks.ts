// Asks Google whether the services can be used, with one small request for each.

import type { GoogleChecks, GoogleServiceCheck } from '../../shared/contract/google.ts'
import type { GoogleService } from '../../shared/google-services.ts'
import { onlyText, parsedJson, record } from '../../shared/untrusted.ts'
import { connectionsChanged } from '../account/connect-flow.ts'
import { reportError } from '../gateway/error-reports.ts'
import { clientSource, hasClientSecret, hasToken } from './client-file.ts'
import { consoleUrl } from './console-pages.ts'
import { gwsConfigDir, readMeta, writeMeta } from './google-account.ts'
import { classifyFailure, type FailureKind, reasonForLog } from './gws-failures.ts'
import { gwsBin, runGws } from './gws-tool.ts'
import { normaliseServices } from './service-scopes.ts'
import { setGoogleSetup } from './setup-progress.ts'

const PROBE_TIMEOUT_MS = 20_000
const MOST_LOGGED = 220
/** Google ends the sign-ins of a project that is still being tested after seven days. */
const TESTING_MS = 8 * 24 * 60 * 60_000

/** A document that doesn't exist. If Google says so, the service works. */
const NO_DOCUMENT = 'ombrel-probe'

const PROBES: Record<
  GoogleService,
  { words: string[]; params: object; emailIn?: (answer: unknown) => unknown }
> = {
  gmail: {
    words: ['gmail', 'users', 'getProfile'],
    params: { userId: 'me' },
    emailIn: (answer) => record(answer).emailAddress,
  },
  calendar: {
    words: ['calendar', 'calendarList', 'get'],
    params: { calendarId: 'primary' },
    emailIn: (answer) => record(answer).id,
  },
  drive: {
    words: ['drive', 'about', 'get'],
    params: { fields: 'user' },
    emailIn: (answer) => record(record(answer).user).emailAddress,
  },
  docs: { words: ['docs', 'documents', 'get'], params: { documentId: NO_DOCUMENT } },
  sheets: { words: ['sheets', 'spreadsheets', 'get'], params: { spreadsheetId: NO_DOCUMENT } },
}

const STATES: Record<Exclude<FailureKind, 'not-found'>, GoogleServiceCheck['state']> = {
  missing: 'error',
  timeout: 'unreachable',
  'api-off': 'api-off',
  'no-scope': 'no-scope',
  expired: 'expired',
  network: 'unreachable',
  other: 'error',
}

/** Checks a service with the sign-in in the folder, by default the one that is in use. */
export async function probeService(
  service: GoogleService,
  folder = gwsConfigDir(),
): Promise<GoogleServiceCheck> {
  if (!gwsBin()) return { state: 'error' }
  if (!hasClientSecret() || !hasToken(folder)) return { state: 'not-signed-in' }
  const { words, params } = PROBES[service]
  const args = [...words, '--params', JSON.stringify(params), '--format', 'json']
  const signIn = presentSignIn()
  const result = await runGws(args, { timeoutMs: PROBE_TIMEOUT_MS, folder })
  // A sign-in that was replaced meanwhile, or isn't in use yet, says nothing about the present one.
  const isPresent = folder === gwsConfigDir() && presentSignIn() === signIn
  const { kind, enableUrl } = classifyFailure(result)
  if (result.code === 0 || kind === 'not-found') {
    if (isPresent && expiredSinceSignIn()) forgetExpiry()
    return { state: 'ok', email: result.code === 0 ? emailFromProbe(service, result.stdout) : undefined }
  }
  const said = reasonForLog(result).slice(0, MOST_LOGGED)
  console.warn(`[gws] probe ${service}: ${kind} — ${said}`)
  if (kind === 'missing' || kind === 'other') reportError('google', `probe_${kind}`, said)
  if (kind === 'expired' && isPresent) recordExpiry()
  if (kind !== 'api-off') return { state: STATES[kind] }
  const page = enableUrl ?? consoleUrl(`api:${service}`, readMeta().email) ?? undefined
  return { state: 'api-off', enableUrl: page }
}

function emailFromProbe(service: GoogleService, stdout: string): string | undefined {
  const email = onlyText(PROBES[service].emailIn?.(parsedJson(stdout)))
  return email?.includes('@') ? email : undefined
}

/** The last check of each service, and the sign-in to which the checks belong. */
let last: { signIn: string; checks: GoogleChecks } | null = null

export function lastChecks(): GoogleChecks | undefined {
  return last?.signIn === presentSignIn() ? last.checks : undefined
}

/** Returns the services that can't be used although the user is signed in. */
export function refusedServices(): GoogleService[] {
  const checks = Object.entries(lastChecks() ?? {}) as [GoogleService, GoogleServiceCheck][]
  return checks.filter(([, { state }]) => state === 'api-off' || state === 'no-scope').map(([one]) => one)
}

/** Checks these services, or all when none is given. */
export async function verifyServices(wanted: unknown): Promise<GoogleChecks> {
  const services = normaliseServices(wanted)
  const signIn = presentSignIn()
  const found = await checkEach(services)
  const checks = Object.values(found)
  // The user may have signed out, or in again, while Google was asked.
  if (presentSignIn() !== signIn) return found
  const email = checks.find((check) => check.email)?.email
  const meta = readMeta()
  if (email && email !== meta.email) writeMeta({ ...meta, email })
  if (checks.every(({ state }) => state === 'ok')) setGoogleSetup({ verify: true, apis: true })
  const refused = String(refusedServices())
  last = { signIn, checks: { ...lastChecks(), ...found } }
  if (String(refusedServices()) !== refused) connectionsChanged.emit()
  return found
}

/** Checks one service after the other, since calls of the tool that need a new access token get in each other's way. */
async function checkEach(services: GoogleService[]): Promise<GoogleChecks> {
  const found: GoogleChecks = {}
  let check: GoogleServiceCheck | undefined
  for (const service of services) {
    // Where Google can't be reached, each further check would take as long as the first one.
    if (check?.state !== 'unreachable') check = await probeService(service)
    found[service] = check
  }
  return found
}

/** Identifies the sign-in that is in use. */
export function presentSignIn(): string {
  return `${clientSource()} ${readMeta().connectedAt}`
}

/** Remembers when Google has let the sign-in expire. Only the first refusal tells how long it has lasted. */
function recordExpiry(): void {
  if (expiredSinceSignIn()) return
  const meta = readMeta()
  writeMeta({ ...meta, expiries: [...(meta.expiries ?? []), new Date().toISOString()] })
}

/** Google accepts the sign-in after all, so it had only refused it for a while. */
function forgetExpiry(): void {
  const meta = readMeta()
  const since = Date.parse(meta.connectedAt ?? '') || 0
  writeMeta({ ...meta, expiries: meta.expiries?.filter((time) => Date.parse(time) <= since) })
}

export function expiredSinceSignIn(): boolean {
  const { expiries = [], connectedAt } = readMeta()
  const since = connectedAt ? Date.parse(connectedAt) : 0
  return expiries.some((time) => Date.parse(time) > since)
}

/**
 * Returns whether the user's Google project seems to be still in testing, so that the sign-in expires every week.
 */
export function looksLikeTestingProject(): boolean {
  const { expiries = [], connectedAt } = readMeta()
  return (
    connectedAt !== undefined &&
    expiries.some((time) => Date.parse(time) - Date.parse(connectedAt) < TESTING_MS)
  )
}

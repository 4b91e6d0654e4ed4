// Signs in to Google. The tool runs in the background while the user agrees on Google's page in the browser.

import type { GoogleSignIn } from '../../shared/contract/google.ts'
import type { GoogleService } from '../../shared/google-services.ts'
import { inTime } from '../../shared/in-time.ts'
import { type Texts, textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { connectionsChanged } from '../account/connect-flow.ts'
import { createHook } from '../foundation/hook.ts'
import { openExternalSafe } from '../foundation/network/links.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { reportError } from '../gateway/error-reports.ts'
import { takeBundledClient, takeOwnClient } from './change-client.ts'
import {
  bundledClientFolder,
  clientFolder,
  clientSource,
  forgetAccessTokens,
  hasClientSecret,
  nextClient,
  ownClientFolder,
  signInStoredAt,
} from './client-file.ts'
import { CANCELLED, CLIENT_FIRST, NEED_CLIENT, NEED_TESTERS, UNFINISHED } from './failure-texts.ts'
import { readMeta, writeMeta } from './google-account.ts'
import { findGoogleLink } from './google-links.ts'
import { gwsErrorCopy, reasonForLog, whyNotSignedIn } from './gws-failures.ts'
import { type GwsRunResult, gwsBin, runGws, TOOL_MISSING } from './gws-tool.ts'
import { probeService } from './service-checks.ts'
import { normaliseServices, scopesFor, servicesForClient } from './service-scopes.ts'
import { setGoogleSetup } from './setup-progress.ts'

interface LoginRun extends GoogleSignIn {
  services: GoogleService[]
  startedAt: number
  /** The folder of the client with which the user signs in. */
  folder: string
  tool: AbortController
}

export interface LoginStart {
  started: boolean
  authUrl?: string
  error?: string
}

export type LoginOutcome = { ok: true; email?: string } | { ok: false; error: string }

const LOGIN_TIMEOUT_MS = 10 * 60_000
const LINK_WAIT_MS = 10_000
const MOST_LOGGED = 400

/** Only one sign-in runs at a time. One that was replaced or cancelled changes nothing when it ends. */
let current: LoginRun | null = null

/** Tells how a sign-in has ended, unless it was cancelled. */
export const loginEnded = createHook<[outcome: LoginOutcome]>()

export function loginState(): GoogleSignIn {
  if (!current) return { state: 'idle' }
  const { state, error, needsTesters, needsClient, email, authUrl } = current
  return { state, error, needsTesters, needsClient, email, authUrl }
}

/**
 * Begins to sign in, and opens Google's page in the browser. Returns as soon as the page is known, long before the user has
 * finished there.
 */
export async function startLogin(wanted: unknown): Promise<LoginStart> {
  if (!gwsBin()) return { started: false, error: gwsErrorCopy(TOOL_MISSING) }
  if (!hasClientSecret()) return { started: false, error: textIn(resolveUiLanguage(), CLIENT_FIRST) }
  if (current?.state === 'waiting') return { started: true, authUrl: current.authUrl }

  const folder = clientFolder()
  const source = nextClient()
  const services = servicesForClient(normaliseServices(wanted), source)
  const run: LoginRun = {
    state: 'waiting',
    services,
    startedAt: Date.now(),
    folder,
    tool: new AbortController(),
  }
  current = run
  const pageOpened = Promise.withResolvers<void>()
  const ended = runGws(['auth', 'login', '--scopes', scopesFor(services, source).join(',')], {
    timeoutMs: LOGIN_TIMEOUT_MS,
    signal: run.tool.signal,
    folder,
    onLine(line) {
      const link = findGoogleLink(line, ['accounts.google.com'])
      if (!link || run.authUrl || current !== run) return
      run.authUrl = link
      openExternalSafe(link)
      pageOpened.resolve()
    },
  })
    .then((result) => settle(run, result))
    .catch((error) => {
      if (current !== run) return
      reportError('google', 'login_unsettled', errMsg(error))
      fail(run, UNFINISHED)
    })
  await inTime(LINK_WAIT_MS, Promise.race([pageOpened.promise, ended]))
  if (run.state === 'failed') return { started: false, error: run.error }
  return { started: true, authUrl: run.authUrl }
}

async function settle(run: LoginRun, result: GwsRunResult): Promise<void> {
  // Also after a sign-in that was cancelled at the last moment, the tool may have stored another account.
  forgetAccessTokens(run.folder)
  if (current !== run) return
  const hasLanded = result.code === 0 || (await landedAnyway(run))
  if (current !== run) return
  if (!hasLanded) {
    const said = reasonForLog(result).slice(-MOST_LOGGED)
    const why = whyNotSignedIn(result)
    console.warn(`[gws] login failed: ${result.failure ?? result.code} ${said}`)
    if (why !== CANCELLED) reportError('google', `login_exit_${result.code}`, said)
    return fail(run, why)
  }
  if (run.folder === ownClientFolder()) takeOwnClient()
  if (run.folder === bundledClientFolder()) takeBundledClient()
  // This is stored before Google is asked for the address, which can take a minute: the sign-in survives a quit meanwhile. The former
  // address is forgotten, since the user may have chosen another account.
  writeMeta({
    clientSource: clientSource() === 'bundled' ? 'bundled' : 'own',
    connectedAt: new Date().toISOString(),
    services: run.services,
    expiries: [],
  })
  setGoogleSetup({ login: true })
  const email = await addressOf(run.services)
  if (current !== run) return
  if (email) {
    writeMeta({ ...readMeta(), email })
    setGoogleSetup({ email })
  }
  run.state = 'done'
  run.email = email
  connectionsChanged.emit()
  loginEnded.emit({ ok: true, email })
}

/** The tool may end with an error although it has stored a sign-in that works. */
async function landedAnyway({ folder, startedAt, services }: LoginRun): Promise<boolean> {
  if (signInStoredAt(folder) < startedAt) return false
  const { state } = await probeService(services[0] ?? 'calendar', folder)
  if (state === 'ok') console.log('[gws] the tool ended with an error, but the sign-in works')
  return state === 'ok'
}

async function addressOf(services: GoogleService[]): Promise<string | undefined> {
  for (const service of services) {
    const { email } = await probeService(service)
    if (email) return email
  }
  return undefined
}

function fail(run: LoginRun, why: Texts): void {
  const error = textIn(resolveUiLanguage(), why)
  const [needsTesters, needsClient] = [NEED_TESTERS.includes(why), NEED_CLIENT.includes(why)]
  Object.assign(run, { state: 'failed', error, needsTesters, needsClient })
  loginEnded.emit({ ok: false, error })
}

/** Ends a sign-in that waits, and forgets one that has failed. Returns false when there was neither. */
export function cancelLogin(): boolean {
  if (current?.state !== 'waiting' && current?.state !== 'failed') return false
  forgetLogin()
  return true
}

/** Ends the sign-in, whatever has become of it. */
export function forgetLogin(): void {
  current?.tool.abort()
  current = null
}

/**
 * Opens Google's page again while the sign-in waits. Returns its address; an empty text when there is none.
 */
export function reopenLogin(): string {
  const link = current?.state === 'waiting' ? current.authUrl : undefined
  if (link) openExternalSafe(link)
  return link ?? ''
}

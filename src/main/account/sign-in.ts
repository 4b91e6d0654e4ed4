import { randomBytes } from 'node:crypto'
import { desktop } from '../../platform/desktop.ts'
import type { AccountResult, SignInPhase } from '../../shared/contract/account.ts'
import type { Identity } from '../../shared/contract/daemon.ts'
import { textIn } from '../../shared/interface-language.ts'
import { number, record } from '../../shared/untrusted.ts'
import { delay } from '../foundation/delay.ts'
import { createHook } from '../foundation/hook.ts'
import { GATEWAY_URL } from '../foundation/network/addresses.ts'
import { runningWork, setRunningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { notify } from '../foundation/system/notify.ts'
import { isRefusedWrite, reasonForUser } from '../foundation/system-errors.ts'
import { localServiceFetch, readIdentity } from '../service/local-service.ts'
import { restartLocalService } from '../service/supervision/supervision.ts'
import { forgetChoice, relaunchApp, signedOutSpace, spaceFor } from './account-space.ts'
import { isRecording } from './before-account-change.ts'
import { changeAccount, enterSpace } from './change-account.ts'
import { type SessionTokens, waitForCallback } from './sign-in-callback.ts'

const READY_POLLS = 80
const READY_POLL_MS = 250
const LOGOUT_ROUNDS = 8

export const signInPhase = createHook<[phase: SignInPhase]>()

/** The latest attempt: at most one waits for the browser. */
let attempt = new AbortController()

export async function login(): Promise<AccountResult> {
  // The former attempt ends before the first `await`, so that the latest attempt always counts.
  attempt.abort()
  const current = new AbortController()
  attempt = current
  try {
    if (await isRecording()) return { ok: false, busy: true }
    const tokens = await tokensFromBrowser(current)
    signInPhase.emit('settling')
    const result = actualResult(await changeAccount(() => startSession(tokens)))
    signInPhase.emit(result.ok ? 'done' : 'failed')
    return result
  } catch (error) {
    if (attempt !== current) {
      console.log('[account] sign-in attempt replaced by a newer one')
      return { ok: false, cancelled: true }
    }
    console.error('[account] login failed:', error)
    signInPhase.emit('failed')
    return failure(error)
  }
}

/** When Ombrel is restarting for another account, the local service has done its part, even if its answer was lost. */
function actualResult(result: AccountResult): AccountResult {
  return runningWork.isRelaunching ? { ok: true, relaunching: true } : result
}

function failure(error: unknown): AccountResult {
  const isDiskFull = isRefusedWrite((error as Error).cause)
  return actualResult(
    isDiskFull ? { ok: false, reason: reasonForUser(error, resolveUiLanguage()) } : { ok: false },
  )
}

/** Gives the new session to the local service, and opens the data of the account that has signed in. */
async function startSession(tokens: SessionTokens): Promise<AccountResult> {
  setRunningWork({ isAccountUnclear: true })
  if (!(await installSession(tokens))) return keepOpenData()
  await restartLocalService()
  const identity = await whoHasSignedIn()
  if (!identity) {
    console.warn('[account] daemon not answering after restart — relaunching to settle the data space')
    relaunchApp()
    return { ok: true, relaunching: true }
  }
  if (!identity.signedIn) return keepOpenData()
  return enterSpace(spaceFor(identity), identity.email) ? { ok: true, relaunching: true } : { ok: true }
}

/** After a failed attempt, the data that was open stays open. */
function keepOpenData(): AccountResult {
  forgetChoice()
  return { ok: false }
}

async function tokensFromBrowser(current: AbortController): Promise<SessionTokens> {
  current.signal.throwIfAborted()
  const state = randomBytes(32).toString('base64url')
  signInPhase.emit('browser')
  const { port, tokens } = await waitForCallback(state, current.signal)
  // The user may have begun a newer attempt while the listener started.
  current.signal.throwIfAborted()
  await desktop.open
    .link(`${GATEWAY_URL}/auth/cli?state=${state}&port=${port}`)
    .catch((error) => current.abort(error))
  return tokens
}

async function installSession({ token, refreshToken }: SessionTokens): Promise<boolean> {
  try {
    const response = await localServiceFetch('/v1/auth/session', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ token, refresh_token: refreshToken }),
      isHarmlessTwice: true,
    })
    await response.body?.cancel()
    if (!response.ok) console.error(`[account] daemon rejected session install: ${response.status}`)
    return response.ok
  } catch (error) {
    console.error('[account] the session may not have arrived:', error)
    return false
  }
}

/**
 * Asks the local service who is signed in, after its restart. It may need a moment to know the new session. Returns
 * null when it doesn't answer.
 */
async function whoHasSignedIn(): Promise<Identity | null> {
  let identity: Identity | null = null
  // The time is limited as well, since each answer may take long.
  const end = Date.now() + READY_POLLS * READY_POLL_MS
  for (let poll = 0; poll < READY_POLLS && Date.now() <= end && !identity?.signedIn; poll++) {
    if (poll > 0) await delay(READY_POLL_MS)
    identity = await readIdentity()
  }
  return identity
}

export async function logout(): Promise<AccountResult> {
  try {
    return actualResult(await changeAccount(() => signOut()))
  } catch (error) {
    console.error('[account] logout failed:', error)
    return failure(error)
  }
}

/**
 * Signs out, and opens the space that is given. Must run inside `changeAccount`, when no work is running any more.
 */
export async function signOut(space = signedOutSpace()): Promise<AccountResult> {
  setRunningWork({ isAccountUnclear: true })
  const others = await signOutEveryAccount()
  if (others === null) return { ok: false }
  if (others > 0) tellOthersSignedOut(others)
  // The user is already signed out, whether the local service comes back or not.
  await restartLocalService().catch((error) => console.error('[account] daemon restart failed:', error))
  return enterSpace(space) ? { ok: true, relaunching: true } : { ok: true }
}

/**
 * Signs out all accounts that the local service has stored, since signing out of one makes it activate the next.
 * Returns how many others were signed out, or null when the local service refused.
 */
async function signOutEveryAccount(): Promise<number | null> {
  let others = 0
  for (let round = 0; round < LOGOUT_ROUNDS; round++) {
    const response = await localServiceFetch('/v1/auth/logout', { method: 'POST', isHarmlessTwice: true })
    if (!response.ok) {
      console.error(`[account] daemon logout failed: ${response.status}`)
      return null
    }
    const left = number(record(await response.json().catch(() => null)).accounts)
    if (left <= 0) break
    if (round === 0) others = left
    console.log(
      `[account] logout: the daemon activated another stored account (${left} left) — signing it out too`,
    )
  }
  return others
}

function tellOthersSignedOut(count: number): void {
  console.warn(
    `[account] logout signed out ${count} other stored account(s) on this Mac (daemon cannot park an account)`,
  )
  const [title, text] = textIn(resolveUiLanguage(), {
    en: [
      'Signed out',
      count === 1
        ? 'The other account stored on this Mac was signed out too — whoever uses it next just signs in again.'
        : `The ${count} other accounts stored on this Mac were signed out too — whoever uses them next just signs in again.`,
    ],
    zh: ['已退出登录', `这台 Mac 上的另外 ${count} 个账号也退出了——下次用时重新登录就好。`],
  })
  notify(title, text)
}

import { randomBytes } from 'node:crypto'
import { desktop } from '../../platform/desktop.ts'
import type { AccountResult, SignInPhase } from '../../shared/contract/settings.ts'
import type { Identity } from '../../shared/contract/system.ts'
import { errMsg } from '../../shared/text.ts'
import { number, record } from '../../shared/untrusted.ts'
import { GATEWAY_URL } from '../foundation/addresses.ts'
import { delay } from '../foundation/delay.ts'
import { createHook } from '../foundation/hook.ts'
import { notify } from '../foundation/notify.ts'
import { noteRunningWork, runningWork } from '../foundation/running-work.ts'
import { setAccountSwitchNotice } from '../foundation/settings.ts'
import { getActiveSession } from '../service/active-session.ts'
import { daemonFetch, getIdentity } from '../service/local-service.ts'
import { restartDaemon } from '../service/supervision.ts'
import {
  activeSpace,
  adoptLocalSpace,
  LOCAL_SPACE,
  relaunchApp,
  spaceFor,
  switchSpace,
} from './account-space.ts'
import { type SessionTokens, waitForCallback } from './sign-in-callback.ts'

/** The failure of an attempt that a newer one replaced. */
const SUPERSEDED = 'login superseded by a newer attempt'
const READY_POLLS = 80
const READY_POLL_MS = 250
const LOGOUT_ROUNDS = 8

export const signInPhase = createHook<[phase: SignInPhase]>()

/** The latest attempt: at most one waits for the browser. */
let attempt = new AbortController()

/** Whether work is under way that a change of the account would tear apart. */
export async function accountBusy(): Promise<boolean> {
  // Mail that was sent in this account's name is out in a few seconds.
  while (runningWork.isSendingNotes) await delay(READY_POLL_MS)
  if (runningWork.finalizing.length > 0 || runningWork.isRecording || runningWork.isStartInFlight) return true
  return (await getActiveSession()) !== null
}

export async function login(): Promise<AccountResult> {
  try {
    const tokens = await tokensFromBrowser()
    signInPhase.emit('settling')
    // A recording may have started while the user was in the browser.
    if (await accountBusy()) {
      signInPhase.emit('failed')
      return { ok: false, busy: true }
    }
    const result = await withoutRecordings(() => handOver(tokens))
    signInPhase.emit(result.ok ? 'done' : 'failed')
    return result
  } catch (error) {
    if (errMsg(error) === SUPERSEDED) {
      console.log('[account] sign-in attempt replaced by a newer one')
      return { ok: false, cancelled: true }
    }
    console.error('[account] login failed:', error)
    signInPhase.emit('failed')
    return { ok: false }
  }
}

/** The local service is restarted on the way, and what it writes lands in the data of the one account or the other. */
export async function withoutRecordings<Result>(change: () => Promise<Result>): Promise<Result> {
  noteRunningWork({ isAccountChanging: true })
  try {
    return await change()
  } finally {
    noteRunningWork({ isAccountChanging: false })
  }
}

async function handOver(tokens: SessionTokens): Promise<AccountResult> {
  if (!(await installSession(tokens))) return { ok: false }
  await restartDaemon()
  const previous = activeSpace()
  return settleSpace((identity) => switchNotice(identity, previous))
}

async function tokensFromBrowser(): Promise<SessionTokens> {
  attempt.abort(new Error(SUPERSEDED))
  const current = new AbortController()
  attempt = current

  const state = randomBytes(32).toString('base64url')
  signInPhase.emit('browser')
  const { port, tokens } = await waitForCallback(state, current.signal)
  // The user may have begun anew while the listener started.
  current.signal.throwIfAborted()
  await desktop.open
    .link(`${GATEWAY_URL}/auth/cli?state=${state}&port=${port}`)
    .catch((error) => current.abort(error))
  return tokens
}

async function installSession({ token, refreshToken }: SessionTokens): Promise<boolean> {
  const response = await daemonFetch('/v1/auth/session', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ token, refresh_token: refreshToken }),
  })
  await response.body?.cancel()
  if (!response.ok) console.error(`[account] daemon rejected session install: ${response.status}`)
  return response.ok
}

/** The service now runs as another account: finds out which, and gives it its own data. */
async function settleSpace(notice: (identity: Identity) => string | null): Promise<AccountResult> {
  if (!(await isServiceReady())) {
    console.warn('[account] daemon not answering after restart — relaunching to settle the data space')
    relaunchApp()
    return { ok: true, relaunching: true }
  }
  const identity = await getIdentity()
  const space = spaceFor(identity)
  return enterSpace(() => {
    if (adoptLocalSpace(space) || !switchSpace(space)) return false
    const text = notice(identity)
    if (text) setAccountSwitchNotice(text)
    return true
  })
}

/**
 * Relaunches when `enter` changed the data space. A change that failed half-way relaunches too: going on would write
 * this account's work into the other one's folder, and the next start puts the space right.
 */
function enterSpace(enter: () => boolean): AccountResult {
  try {
    if (!enter()) return { ok: true }
  } catch (error) {
    console.error('[account] data space switch failed:', error)
  }
  relaunchApp()
  return { ok: true, relaunching: true }
}

async function isServiceReady(): Promise<boolean> {
  for (let poll = 0; poll < READY_POLLS; poll++) {
    const response = await daemonFetch('/v1/me').catch(() => null)
    await response?.body?.cancel()
    if (response?.ok || response?.status === 401) return true
    await delay(READY_POLL_MS)
  }
  return false
}

function switchNotice(identity: Identity, previous: string): string | null {
  const isOtherAccount = previous !== LOCAL_SPACE && previous !== spaceFor(identity)
  if (!identity.signedIn || !identity.email || !isOtherAccount) return null
  return `Signed in as ${identity.email} — your notes from the previous account stay put and come back when you sign in there again.`
}

export async function logout(): Promise<AccountResult> {
  try {
    return await withoutRecordings(async () => {
      const others = await signOutEveryAccount()
      if (others === null) return { ok: false }
      if (others > 0) tellOthersSignedOut(others)
      await restartDaemon()
      return enterSpace(() => switchSpace(LOCAL_SPACE))
    })
  } catch (error) {
    console.error('[account] logout failed:', error)
    return { ok: false }
  }
}

/**
 * The service can't keep an account parked: signing one out activates the next stored one. Answers how many others
 * were signed out too, or null when the service refused.
 */
async function signOutEveryAccount(): Promise<number | null> {
  let others = 0
  for (let round = 0; round < LOGOUT_ROUNDS; round++) {
    const response = await daemonFetch('/v1/auth/logout', { method: 'POST' })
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
  notify(
    'Signed out',
    count === 1
      ? 'The other account stored on this Mac was signed out too — whoever uses it next just signs in again.'
      : `The ${count} other accounts stored on this Mac were signed out too — whoever uses them next just signs in again.`,
  )
}

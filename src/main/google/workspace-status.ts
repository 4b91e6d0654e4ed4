// Whether Google can be used. Pages ask for the status every two seconds, so it only reads files.

import type { GoogleStatus } from '../../shared/contract/google.ts'
import { isWithin } from '../foundation/is-within.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import {
  bundledClientAvailable,
  clientSource,
  clientWaits,
  hasClientSecret,
  hasToken,
  isSwitchPending,
} from './client-file.ts'
import { readMeta } from './google-account.ts'
import { gwsBin } from './gws-tool.ts'
import { expiredSinceSignIn, presentSignIn, probeService, refusedServices } from './service-checks.ts'
import { loginState } from './sign-in.ts'

const HEALTH_EVERY_MS = 10 * 60_000

export function workspaceStatus(): GoogleStatus {
  const engine = gwsBin() !== ''
  const hasClient = engine && hasClientSecret()
  const signedIn = hasClient && hasToken()
  const switchPending = hasClient && isSwitchPending()
  const { email, services = [], connectedAt } = readMeta()
  return {
    engine,
    clientReady: hasClient && (!switchPending || clientWaits()),
    clientSource: clientSource(),
    bundledAvailable: bundledClientAvailable(),
    signedIn,
    switchPending,
    email,
    services,
    refused: signedIn ? refusedServices() : [],
    connectedAt,
    login: loginState().state,
    expired: signedIn && expiredSinceSignIn(),
  }
}

/** The last check, and the sign-in to which it belongs. */
let last = { signIn: '', at: 0 }

/** Returns the status, after asking Google whether the sign-in still works. This happens at most every ten minutes. */
export async function googleHealth(): Promise<GoogleStatus> {
  const status = workspaceStatus()
  const signIn = presentSignIn()
  if (!status.signedIn || (last.signIn === signIn && isWithin(HEALTH_EVERY_MS, last.at))) return status
  last = { signIn, at: Date.now() }
  const { services } = status
  const service = services.includes('calendar')
    ? 'calendar'
    : (services.find((one) => one !== 'gmail') ?? services[0] ?? 'calendar')
  await tryOrLog('[gws] not checked', () => probeService(service))
  return workspaceStatus()
}

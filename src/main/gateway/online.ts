import { desktop } from '../../platform/desktop.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { delay } from '../foundation/delay.ts'
import { GATEWAY_URL } from '../foundation/network/addresses.ts'

/** What the user reads when the gateway can't be asked. */
export const GATEWAY_UNREACHED: Texts = {
  en: "Couldn't reach Ombrel's server — check your connection and try again.",
  zh: '无法连接 Ombrel 的服务器——请检查网络后重试。',
}

const NET_CODES = new Set([
  'ENOTFOUND',
  'EAI_AGAIN',
  'ENETUNREACH',
  'ENETDOWN',
  'EHOSTUNREACH',
  'ECONNREFUSED',
  'ECONNRESET',
  'ETIMEDOUT',
  'EPIPE',
  'UND_ERR_CONNECT_TIMEOUT',
  'UND_ERR_SOCKET',
])

/** Returns whether a failure was caused by the network, so that the same call may work later. */
export function isNetworkError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  const { code, message, cause } = error as { code?: unknown; message?: unknown; cause?: unknown }
  if (typeof code === 'string' && NET_CODES.has(code)) return true
  if (typeof message === 'string' && /^fetch failed$|network|timeout|ENOTFOUND|ECONNRESET/i.test(message)) {
    return true
  }
  return isNetworkError(cause)
}

/** Returns whether the system says that it is online, without any request; true when the system can't tell. */
export function isOnlineQuick(): boolean {
  try {
    return desktop.power.isOnline()
  } catch {
    return true
  }
}

/** Returns whether the gateway answers at all, with any status. */
export async function probeGateway(timeoutMs = 4000): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(timeoutMs)
    const response = await fetch(`${GATEWAY_URL}/health?t=${Date.now()}`, { signal })
    await response.body?.cancel()
    return true
  } catch {
    return false
  }
}

/**
 * Waits until the gateway can be reached. Tries at least once, and returns false when `maxMs` have passed without
 * success.
 */
export async function waitForOnline(maxMs: number, stepMs = 3000): Promise<boolean> {
  const deadline = Date.now() + maxMs
  while (true) {
    if (isOnlineQuick() && (await probeGateway())) return true
    if (Date.now() >= deadline) return false
    await delay(stepMs)
  }
}

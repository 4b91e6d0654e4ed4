// Stores small things in the browser's storage, so that a page can be drawn before the core answers. All windows share them, and
// each account has its own. Pages also work when the browser has no storage; then nothing is remembered.

/** These keys are shared by all accounts on this machine. */
const OF_MACHINE = new Set([
  'ombrel.signedIn',
  'ombrel.onboarded',
  'ombrel.regate',
  // All accounts on this machine have the same AI applications.
  'ombrel.mcpConnectPrompted',
  // An invitation may be meant for another account than the one that is signed in when its link is opened.
  'ombrel.joinToken',
])

const account = new URLSearchParams(globalThis.location?.search).get('account')

function nameOf(key: string): string {
  return account && !OF_MACHINE.has(key) ? `${account}/${key}` : key
}

export function recallText(key: string): string | null {
  try {
    return localStorage.getItem(nameOf(key))
  } catch {
    return null
  }
}

export function rememberText(key: string, text: string | null): void {
  try {
    if (text === null) localStorage.removeItem(nameOf(key))
    else localStorage.setItem(nameOf(key), text)
  } catch {}
}

export function recall<Value>(key: string): Value | null {
  try {
    return JSON.parse(recallText(key) ?? 'null')
  } catch {
    return null
  }
}

export function remember(key: string, value: object | null): void {
  rememberText(key, value && JSON.stringify(value))
}

/** Returns how often something has happened, for hints that are shown a few times. Without storage, none of them is shown. */
export function recallCount(key: string): number {
  try {
    return Number(localStorage.getItem(nameOf(key))) || 0
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

export function readFlag(key: string, withoutStorage = false): boolean {
  try {
    return localStorage.getItem(nameOf(key)) === '1'
  } catch {
    return withoutStorage
  }
}

export function writeFlag(key: string, value: boolean): void {
  rememberText(key, value ? '1' : null)
}

// What pages remember on this machine, so that they can paint before the core answers; all windows share it, and each
// account finds its own. Without storage nothing is remembered, and a page works all the same.

/** What is true for whoever uses the machine next, too. */
const OF_MACHINE = new Set([
  'ombrel.signedIn',
  'ombrel.onboarded',
  'ombrel.regate',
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

/** How often something has happened; without storage, as if it had happened long enough. */
export function recallCount(key: string): number {
  try {
    return Number(localStorage.getItem(nameOf(key))) || 0
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

/** `unreadable` is the answer where the page has no storage. */
export function readFlag(key: string, unreadable = false): boolean {
  try {
    return localStorage.getItem(nameOf(key)) === '1'
  } catch {
    return unreadable
  }
}

export function writeFlag(key: string, value: boolean): void {
  rememberText(key, value ? '1' : null)
}

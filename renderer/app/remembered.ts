// What pages remember on this machine, so that they can paint before the core answers; all windows share it. Without
// storage nothing is remembered, and a page works all the same.

export function recallText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function rememberText(key: string, text: string | null): void {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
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
    return Number(localStorage.getItem(key)) || 0
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

/** `unreadable` is the answer where the page has no storage. */
export function readFlag(key: string, unreadable = false): boolean {
  try {
    return localStorage.getItem(key) === '1'
  } catch {
    return unreadable
  }
}

export function writeFlag(key: string, value: boolean): void {
  rememberText(key, value ? '1' : null)
}

// The key in the link gives access to the desk. It is stored here for the next time the page is loaded, and removed from the
// address bar and the history.

import { KEPT_KEY } from '../wire.ts'

export const key = new URLSearchParams(location.search).get('key')!

export function keepKey(): void {
  try {
    localStorage.setItem(KEPT_KEY, key)
  } catch {
    // If the browser can't store the key, the user needs the link again the next time.
  }
  // The browser is slow at changing its address bar, and would open the windows' pages only afterwards.
  addEventListener('load', () => history.replaceState(null, '', '/'), { once: true })
}

export function withKey(path: string): string {
  return `${path}${path.includes('?') ? '&' : '?'}key=${key}`
}

// The key came with the link and opens the desk to whoever shows it. It stays here for the next load, and goes out of
// the address bar and the history.

import { KEPT_KEY } from '../server/wire.ts'

export const key = new URLSearchParams(location.search).get('key')!

export function keepKey(): void {
  try {
    localStorage.setItem(KEPT_KEY, key)
  } catch {
    // A browser that keeps nothing needs the link again.
  }
  history.replaceState(null, '', '/')
}

export function withKey(path: string): string {
  return `${path}${path.includes('?') ? '&' : '?'}key=${key}`
}

import { vi } from 'vitest'

/** Gives the page a `localStorage` with these items. Returns its content, which the test can read and change. */
export function installFakeStorage(items: Record<string, string> = {}): Map<string, string> {
  const stored = new Map(Object.entries(items))
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
  return stored
}

// What a page remembers from one start to the next, so that it can paint before the core answers.

/** Null where nothing is remembered, or where the page has no storage. */
export function recall<Value>(key: string): Value | null {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

export function remember(key: string, value: object | null): void {
  try {
    if (value) localStorage.setItem(key, JSON.stringify(value))
    else localStorage.removeItem(key)
  } catch {
    // Without storage the page starts with nothing.
  }
}

// Yes-or-no facts about this machine that a page has to know before the core answers; all windows share them.

/** `unreadable` is the answer where the page has no storage. */
export function readFlag(key: string, unreadable = false): boolean {
  try {
    return localStorage.getItem(key) === '1'
  } catch {
    return unreadable
  }
}

// Without storage the fact holds for as long as the page lives: whoever sets a flag keeps its value too.
export function writeFlag(key: string, value: boolean): void {
  try {
    if (value) localStorage.setItem(key, '1')
    else localStorage.removeItem(key)
  } catch {}
}

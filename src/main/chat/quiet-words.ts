// A model that has nothing to tell the user answers with a word for that. Each kind of turn asks for a word of its own, but models mix
// them up, so each of them counts everywhere.

/**
 * Models may add a reason in the same line, as in "SKIP (public holiday)", a sentence before or after such a word, and marks around it.
 * In the middle of a report, it is the result of a test or the like.
 */
export function saying(word: string): RegExp {
  const said = `[*"]{0,3}${word}[*".]{0,4}`
  return new RegExp(`^${said}(?:\\P{L}.*)?$|^${said}[ \\t\\r]*\\n|\\n[ \\t]*${said}$`, 'u')
}

const SAYS_NOTHING = saying('(?:SKIP|HEARTBEAT_OK)')
/** This one can also end a report, as in "Open invoices: NONE". */
const ONLY_NONE = /^[^\p{L}\p{N}]*NONE[^\p{L}\p{N}]*$/u

export function hasNothingToSay(text: string): boolean {
  const words = text.trim()
  return SAYS_NOTHING.test(words) || ONLY_NONE.test(words)
}

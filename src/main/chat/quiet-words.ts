// A model that has nothing to tell the user answers with a word for that. Each kind of turn asks for a word of its own, but models mix
// them up, so each of them counts everywhere.

/**
 * Models may add a reason in the same line, as in "SKIP (public holiday)", a sentence before or after such a word, and marks around it.
 * In the middle of a report, it is the result of a test or the like.
 */
export function saying(word: string): RegExp {
  const said = `[*_"\`[(]{0,3}${word}[*_"\`\\]).]{0,4}`
  return new RegExp(`^${said}(?:\\P{L}.*)?$|^${said}[ \\t\\r]*\\n|\\n[ \\t]*${said}$`, 'u')
}

const SAYS_SKIP = saying('(?:SKIP|HEARTBEAT_OK)')
const ONLY_QUIET_WORD = /^[^\p{L}\p{N}]*(?:SKIP|HEARTBEAT[^\p{L}\p{N}]{1,2}OK|NONE)[^\p{L}\p{N}]*$/iu

/** For what the user has asked for, such as a routine: "None." or "Skip" may then be the answer. */
export function isSkippedByModel(text: string): boolean {
  return SAYS_SKIP.test(text.trim())
}

/** For what Ombrel says unasked. */
export function hasNothingToSay(text: string): boolean {
  return isSkippedByModel(text) || ONLY_QUIET_WORD.test(text)
}

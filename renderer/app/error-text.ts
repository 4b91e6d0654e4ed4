// Turns the error of a failed request into a sentence for the user.

/** Returns the core's own message, without the words that the bridge puts before it. */
export function ipcReason(error: unknown): string {
  const message = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  return message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/i, '').trim()
}

const LONGEST_SENTENCE = 140
/** An error code such as ENOENT (but not EPUB, a format of documents), a path in somebody's home folder, or a position in a stack trace. */
const TECHNICAL = /\bE(?!PUB\b)[A-Z]{3,}\b|\/Users\/|\/home\/|\bat\s+\S+:\d+/

/** Names of files and pages stand in such quotes. They may be long and contain anything, so they don't count. */
const QUOTED = /“[^“”]*”|「[^「」]*」/g

/** Returns the core's message if it is written for users, else the fallback. */
export function friendlyError(error: unknown, fallback: string): string {
  const reason = ipcReason(error)
  const sentence = reason.replace(QUOTED, '')
  return !reason || sentence.length > LONGEST_SENTENCE || TECHNICAL.test(sentence) ? fallback : reason
}

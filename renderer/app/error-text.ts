// What a page says about a request that failed.

import { startFailureText } from '../../src/shared/meetings/start-failure.ts'

/** The core's own sentence, without what the bridge puts before the message of a failed request. */
export function ipcReason(error: unknown): string {
  const message = error instanceof Error ? error.message : typeof error === 'string' ? error : ''
  return message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/i, '').trim()
}

const LONGEST_SENTENCE = 140
// An error code such as ENOENT, a path in somebody's home folder, a position in a stack trace.
const TECHNICAL = /\bE[A-Z]{3,}\b|\/Users\/|\/home\/|\bat\s+\S+:\d+/

/** Names of files and pages, which may be long and hold anything. */
const QUOTED = /“[^“”]*”/g

/** The core's sentence when the user can read it as one, else the fallback. */
export function friendlyError(error: unknown, fallback: string): string {
  const reason = ipcReason(error)
  const sentence = reason.replace(QUOTED, '')
  return !reason || sentence.length > LONGEST_SENTENCE || TECHNICAL.test(sentence) ? fallback : reason
}

/** Why a recording did not start. */
export function startErrorText(error: unknown): string {
  return startFailureText(ipcReason(error))
}

// The requests with which dictation starts and stops the recording of the local service.

import { record, text } from '../../shared/untrusted.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { localServiceFetch } from '../service/local-service.ts'

const FIRST_REPEAT_MS = 1000
const LAST_REPEAT_MS = 30_000

/**
 * Tells the local service whether to be ready for dictations. If it is, it can record immediately. Otherwise a
 * dictation still works, but begins later.
 */
export function armService(enabled: boolean): void {
  inTurn('arm dictation', () => post('arm', { enabled })).then(
    (response) => response.body?.cancel(),
    () => {},
  )
}

/**
 * Opening the microphone can take long. Ombrel waits for the id of the session, since it can't be stopped without it.
 */
const LONGEST_START_MS = 5 * 60_000

export function askForSession(language: string): Promise<Response> {
  // The local service has no language for a mixture of Chinese and English, but its Chinese model understands both.
  const spoken = language === 'mixed' ? 'zh' : language
  return post('start', { language: spoken }, AbortSignal.timeout(LONGEST_START_MS))
}

/** Closes the microphone and returns all recognised words. Empty if the local service doesn't answer. */
export async function endSession(id: string): Promise<string> {
  const response = await sendStop(id)
  if (!response) {
    repeatStop(id, FIRST_REPEAT_MS)
    return ''
  }
  const answer = record(await response.json().catch(() => null))
  return response.ok ? text(answer.full_text) : ''
}

/**
 * Repeats the request to stop until the local service answers. Otherwise the microphone could stay open without anybody
 * noticing.
 */
function repeatStop(id: string, wait: number): void {
  const repeat = async () => {
    const response = await sendStop(id)
    if (response) await response.body?.cancel()
    else repeatStop(id, Math.min(2 * wait, LAST_REPEAT_MS))
  }
  setTimeout(repeat, wait).unref()
}

/**
 * Returns null if there is no valid answer. An error below 500 counts as an answer: the service doesn't know the
 * session, as after a restart, and is not recording.
 */
async function sendStop(id: string): Promise<Response | null> {
  try {
    const response = await post('stop', { session_id: id })
    if (response.status < 500) return response
    await response.body?.cancel()
  } catch {
    // The local service isn't running or is too busy.
  }
  return null
}

function post(step: 'arm' | 'start' | 'stop', body: object, signal?: AbortSignal): Promise<Response> {
  const headers = { 'Content-Type': 'application/json' }
  return localServiceFetch(`/v1/dictation/${step}`, {
    method: 'POST',
    headers,
    body: JSON.stringify(body),
    signal,
    // If "start" were sent twice, there could be two sessions, and the id of the first would be unknown.
    isHarmlessTwice: step !== 'start',
  })
}

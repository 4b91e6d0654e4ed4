// How dictation asks the local service to listen, and to stop listening.

import { record, text } from '../../shared/untrusted.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { localServiceFetch } from '../service/local-service.ts'

const FIRST_REPEAT_MS = 1000
const LAST_REPEAT_MS = 30_000

/** Has the service get ready to listen at once, or rest. It listens without that too, only later. */
export function armService(enabled: boolean): void {
  inTurn('arm dictation', () => post('arm', { enabled })).then(
    (response) => response.body?.cancel(),
    () => {},
  )
}

/** Opening a microphone may take long, and a session whose name was not waited for could not be ended. */
const LONGEST_START_MS = 5 * 60_000

/** In turn: only then it is known what the start before has left running. */
export function askForSession(language: string): Promise<Response> {
  return inTurn('start dictation', () =>
    // Its model for Chinese also understands English words, and knows no name for the mixture.
    post(
      'start',
      { language: language === 'mixed' ? 'zh' : language },
      AbortSignal.timeout(LONGEST_START_MS),
    ),
  )
}

/** Closes the microphone. Answers all that was said; empty when the service couldn't tell. */
export async function endSession(id: string): Promise<string> {
  const response = await askToEnd(id)
  if (!response) {
    repeatUntilAnswered(id, FIRST_REPEAT_MS)
    return ''
  }
  const answer = record(await response.json().catch(() => null))
  return response.ok ? text(answer.full_text) : ''
}

/** A service that didn't hear it would go on listening, with nobody knowing. */
function repeatUntilAnswered(id: string, wait: number): void {
  const repeat = async () => {
    const response = await askToEnd(id)
    if (response) await response.body?.cancel()
    else repeatUntilAnswered(id, Math.min(2 * wait, LAST_REPEAT_MS))
  }
  setTimeout(repeat, wait).unref()
}

/** Null without a proper answer. One that doesn't know the session, as after a restart, listens no more either. */
async function askToEnd(id: string): Promise<Response | null> {
  try {
    const response = await post('stop', { session_id: id })
    if (response.status < 500) return response
    await response.body?.cancel()
  } catch {
    // It is away, or too busy.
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
    // Of two sessions nobody could end the first, whose name got lost.
    isHarmlessTwice: step !== 'start',
  })
}

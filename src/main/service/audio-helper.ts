// Starts the audio helper, the program `Ombrel-Assist`, which carries a meeting's sound to the local service. On a Mac,
// it has to be started by the application that the user has allowed to record. The local service asks for it on a
// stream that stays open as long as Ombrel runs.

import { inTime } from '../../shared/in-time.ts'
import { errMsg } from '../../shared/text.ts'
import { record, text, texts } from '../../shared/untrusted.ts'
import { createHook } from '../foundation/hook.ts'
import { assistHelperPath } from '../foundation/system/permissions.ts'
import { readEvents } from './event-stream.ts'
import { localServiceFetch, openServiceStream } from './local-service.ts'
import { spawnAudioHelper } from './spawn-audio-helper.ts'

const RETRY_MIN_MS = 1000
const RETRY_MAX_MS = 30_000
/** For a local service that doesn't offer such a stream. */
const RETRY_UNSUPPORTED_MS = 60_000
const READY_MS = 3000

/**
 * Emitted when the stream has opened, for the first time or again. The local service may have restarted, and then knows
 * nothing of what it was told before.
 */
export const helperStreamOpened = createHook()

let cancel: AbortController | null = null
let isConnected = false
let endPause = () => {}

/**
 * Opens the stream on which the local service can ask for its helper, and keeps it open until the application quits.
 */
export function openHelperStream(): void {
  // On other systems, the local service needs no helper, unless somebody has installed one.
  if (cancel || (process.platform !== 'darwin' && !assistHelperPath())) return
  cancel = new AbortController()
  void keepListening(cancel.signal)
}

export function closeHelperStream(): void {
  cancel?.abort()
  cancel = null
  endPause()
}

/** Tries to open the stream at once, instead of waiting for the next attempt. */
export function reopenHelperStream(): void {
  endPause()
}

/** Returns whether the local service can ask for its helper. Waits a moment until it can. */
export async function waitForHelperStream(maxMs = READY_MS): Promise<boolean> {
  if (isConnected || !cancel) return isConnected
  const { promise, resolve } = Promise.withResolvers<void>()
  const forget = helperStreamOpened.on(resolve)
  endPause()
  await inTime(maxMs, promise)
  forget()
  return isConnected
}

async function keepListening(signal: AbortSignal): Promise<void> {
  let retryMs = RETRY_MIN_MS
  while (!signal.aborted) {
    const begunAt = Date.now()
    const outcome = await listen(signal)
    if (outcome === 'opened' || Date.now() - begunAt > RETRY_MAX_MS) retryMs = RETRY_MIN_MS
    if (signal.aborted) return
    await pause(outcome === 'unsupported' ? RETRY_UNSUPPORTED_MS : retryMs)
    retryMs = Math.min(retryMs * 2, RETRY_MAX_MS)
  }
}

async function listen(signal: AbortSignal): Promise<'opened' | 'unsupported' | 'failed'> {
  try {
    const response = await openServiceStream('/v1/assist/launcher', signal)
    if (!response.ok || !response.body) {
      await response.body?.cancel()
      return response.status === 404 ? 'unsupported' : 'failed'
    }
    isConnected = true
    helperStreamOpened.emit()
    for await (const event of readEvents(response.body)) handle(record(event))
  } catch {
    // The local service isn't running, doesn't answer, or has ended the stream.
  }
  const hasOpened = isConnected
  isConnected = false
  return hasOpened ? 'opened' : 'failed'
}

function pause(ms: number): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, ms).unref()
    endPause = () => {
      clearTimeout(timer)
      resolve()
    }
  })
}

function handle({ op, id, ...request }: Record<string, unknown>): void {
  if (op === 'spawn' && Number.isFinite(id)) void startHelper(id as number, request)
}

/** Starts the helper for one request, and tells the local service when it has started, ended or failed. */
async function startHelper(id: number, request: Record<string, unknown>): Promise<void> {
  try {
    const program = assistHelperPath()
    if (!program) throw new Error('helper not installed')
    const { args, stdin, stdout, stderr } = request
    const pipes = { stdin: text(stdin), stdout: text(stdout), stderr: text(stderr) }
    const { process: helper, ended } = await spawnAudioHelper(program, texts(args), pipes)
    console.log(`[assist] helper spawned for the daemon (pid ${helper.pid})`)
    // After any other failure the helper goes on, since it may carry the sound of a running meeting.
    if ((await reply(id, { event: 'spawned', pid: helper.pid })) === 404) {
      console.warn('[assist] daemon no longer wants this helper — ending it')
      helper.kill('SIGKILL')
    }
    await reply(id, { event: 'exit', ...(await ended) })
  } catch (error) {
    console.warn(`[assist] the helper for the daemon did not start: ${errMsg(error)}`)
    await reply(id, { event: 'error', message: errMsg(error) })
  }
}

/**
 * Tells the local service what has become of a helper, and returns the status of the answer. Returns undefined when the
 * local service can't be reached, which then no longer waits for the helper.
 */
async function reply(id: number, event: object): Promise<number | undefined> {
  try {
    const response = await localServiceFetch(`/v1/assist/launcher/${id}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(event),
      isHarmlessTwice: true,
    })
    await response.body?.cancel()
    return response.status
  } catch {
    return undefined
  }
}

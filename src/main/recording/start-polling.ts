import { forgetSignature } from './broadcast.ts'
import { pollOnce } from './poll-once.ts'
import { pollWanted } from './recorder.ts'

const POLL_MS = 1500

let isPolling = false

/** Follows the recordings of the local service until the application quits, whoever starts them. */
export function startLivePoll(): void {
  pollWanted.on(pokeLivePoll)
  setInterval(poll, POLL_MS).unref()
  void poll()
}

/** Looks now, and tells the windows even when nothing has changed. */
function pokeLivePoll(): void {
  forgetSignature()
  void poll()
}

/** A service that answers slowly must not be asked twice at once. */
async function poll(): Promise<void> {
  if (isPolling) return
  isPolling = true
  try {
    await pollOnce()
  } catch (error) {
    console.error('[recording] a poll failed:', error)
  } finally {
    isPolling = false
  }
}

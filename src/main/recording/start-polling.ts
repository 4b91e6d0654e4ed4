import { forceNextBroadcast } from './broadcast.ts'
import { pollOnce } from './poll-once.ts'
import { pollWanted } from './recorder.ts'

const POLL_MS = 1500

let isPolling = false

/** Polls the local service until the application quits, so that recordings are noticed whatever program starts them. */
export function startLivePoll(): void {
  pollWanted.on(pokeLivePoll)
  setInterval(poll, POLL_MS).unref()
  void poll()
}

/** Polls at once, and updates the windows even when nothing has changed. */
function pokeLivePoll(): void {
  forceNextBroadcast()
  void poll()
}

/** Skips a poll while the one before still waits for the local service. */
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

// Shows the words that are being said right now. The local service streams them at once, but adds a sentence to the
// transcript only when it is finished. Each audio channel has one line in the live window, which disappears once its
// sentence is in the transcript.

import { record, text } from '../../shared/untrusted.ts'
import { isWithin } from '../foundation/is-within.ts'
import { readEvents } from '../service/event-stream.ts'
import { localServiceFetch } from '../service/local-service.ts'
import { sessionPath } from '../service/session-path.ts'
import { tellLiveWindow } from '../windows/live-window.ts'
import { pollWanted } from './recorder.ts'
import { countRemoteSpeech } from './speakers/self-check.ts'

const RETRY_MS = 5000
const STALE_MS = 8000
const SWEEP_MS = 2000
/** The audio channel of the other people on the call. */
const FAR_SIDE = 1

interface Stream {
  sessionId: string
  cancel: AbortController
  lines: Map<number, { text: string; at: number }>
}

let current: Stream | null = null
/** When the last stream ended or failed. */
let brokenOffAt = 0
let staleTimer: NodeJS.Timeout | null = null

/** Keeps a stream open for the running session. Every poll calls this. */
export function syncLiveEvents(sessionId: string): void {
  const isTooEarly = isWithin(RETRY_MS, brokenOffAt)
  if (current?.sessionId === sessionId || isTooEarly) return
  stopLiveEvents()
  current = { sessionId, cancel: new AbortController(), lines: new Map() }
  void follow(current)
}

export function stopLiveEvents(): void {
  if (!current) return
  current.cancel.abort()
  leave(current)
}

async function follow(stream: Stream): Promise<void> {
  try {
    const response = await localServiceFetch(sessionPath(stream.sessionId, 'audio/events'), {
      headers: { Accept: 'text/event-stream' },
      signal: stream.cancel.signal,
    })
    if (response.ok && response.body) {
      staleTimer ??= setInterval(removeStaleLines, SWEEP_MS).unref()
      for await (const event of readEvents(response.body)) {
        if (stream !== current) return
        handle(stream, record(event))
      }
    } else {
      await response.body?.cancel()
    }
  } catch {
    // The local service has closed the stream or is away. A later poll opens another one.
  }
  if (stream !== current) return
  brokenOffAt = Date.now()
  leave(stream)
}

function leave(stream: Stream): void {
  current = null
  if (staleTimer) clearInterval(staleTimer)
  staleTimer = null
  if (stream.lines.size === 0) return
  stream.lines.clear()
  pushLines(stream)
}

function handle(stream: Stream, event: Record<string, unknown>): void {
  const channel = Number(event.channel ?? 0)
  switch (event.kind) {
    case 'interim': {
      const words = text(event.text).trim()
      if (!words || words === stream.lines.get(channel)?.text) return
      stream.lines.set(channel, { text: words, at: Date.now() })
      pushLines(stream)
      return
    }
    case 'utterance':
      if (stream.lines.delete(channel)) pushLines(stream)
      if (channel === FAR_SIDE) countRemoteSpeech(stream.sessionId)
      // The finished sentence is in the transcript by now.
      pollWanted.emit()
      return
    case 'stopped':
    case 'auto_closed':
      stopLiveEvents()
  }
}

/** Removes words whose sentence was never finished. */
function removeStaleLines(): void {
  if (!current) return
  const { lines } = current
  const stale = [...lines].filter(([, { at }]) => Date.now() - at > STALE_MS)
  for (const [channel] of stale) lines.delete(channel)
  if (stale.length > 0) pushLines(current)
}

function pushLines({ sessionId, lines }: Stream): void {
  const inOrder = [...lines].sort(([one], [other]) => one - other)
  tellLiveWindow('recording:interim', {
    sessionId,
    lines: inOrder.map(([channel, line]) => ({ channel, text: line.text })),
  })
}

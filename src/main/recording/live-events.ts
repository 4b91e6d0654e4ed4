// Shows the words that are being said right now. The local service streams them at once, but adds a sentence to the
// transcript only when it is finished. Each audio channel has one line in the live window, which disappears once its
// sentence is in the transcript.

import { record, text } from '../../shared/untrusted.ts'
import { isWithin } from '../foundation/is-within.ts'
import { readEvents } from '../service/event-stream.ts'
import { openServiceStream } from '../service/local-service.ts'
import { sessionPath } from '../service/session-path.ts'
import { tellLiveWindow } from '../windows/live-window.ts'
import { perRecording, pollWanted, type Recording } from './recorder.ts'
import { countRemoteSpeech } from './speakers/self-check.ts'

const RETRY_MS = 5000
const STALE_MS = 8000
const SWEEP_MS = 2000
/** The audio channel of the other people on the call. */
const FAR_SIDE = 1

interface Stream {
  recording: Recording
  /** Ends the stream that is open; null while there is none. */
  cancel: AbortController | null
  /** When the last one ended or failed. */
  brokenOffAt: number
  lines: Map<number, { text: string; at: number }>
}

const streamOf = perRecording((recording) => {
  const stream: Stream = { recording, cancel: null, brokenOffAt: 0, lines: new Map() }
  recording.ended.on(() => close(stream))
  return stream
})

/** Keeps a stream open for the running recording. Every poll calls this. */
export function keepLiveEvents(recording: Recording): void {
  const stream = streamOf(recording)
  if (!stream.cancel && !isWithin(RETRY_MS, stream.brokenOffAt)) void follow(stream)
}

async function follow(stream: Stream): Promise<void> {
  const cancel = new AbortController()
  stream.cancel = cancel
  const sweep = setInterval(removeStaleLines, SWEEP_MS, stream).unref()
  try {
    const response = await openServiceStream(sessionPath(stream.recording.id, 'audio/events'), cancel.signal)
    if (response.ok && response.body) {
      for await (const event of readEvents(response.body)) {
        if (cancel.signal.aborted) return
        handle(stream, record(event))
      }
    } else {
      await response.body?.cancel()
    }
  } catch {
    // The local service has closed the stream or is away. A later poll opens another one.
  } finally {
    clearInterval(sweep)
  }
  if (cancel.signal.aborted) return
  stream.brokenOffAt = Date.now()
  close(stream)
}

function close(stream: Stream): void {
  stream.cancel?.abort()
  stream.cancel = null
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
      if (channel === FAR_SIDE) countRemoteSpeech(stream.recording)
      // The finished sentence is in the transcript by now.
      pollWanted.emit()
      return
    case 'stopped':
    case 'auto_closed':
      close(stream)
  }
}

/** Removes words whose sentence was never finished. */
function removeStaleLines(stream: Stream): void {
  const { lines } = stream
  const stale = [...lines].filter(([, { at }]) => Date.now() - at > STALE_MS)
  for (const [channel] of stale) lines.delete(channel)
  if (stale.length > 0) pushLines(stream)
}

function pushLines({ recording, lines }: Stream): void {
  const inOrder = [...lines].sort(([one], [other]) => one - other)
  tellLiveWindow('recording:interim', {
    sessionId: recording.id,
    lines: inOrder.map(([channel, line]) => ({ channel, text: line.text })),
  })
}

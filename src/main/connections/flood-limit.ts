// A tool server may send whatever it likes, and all of it passes through the core's only thread. So a server that sends
// far more than it was asked for is cut off.

import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'

/** For the answer to a call. */
const MOST_BYTES = 16 * 1024 * 1024
/** For the answers to everything else, such as the whole list of tools, which stays in memory. */
const MOST_LISTED = MOST_BYTES / 2
/** For the answers to one request, whose parsing holds up everybody else. */
const MOST_VALUES = 200_000
/** Within a second without a request. The shortest messages take as much time as long ones. */
const MOST_MESSAGES = 2000

export interface FloodLimit {
  /** Counts what the server has sent, and the values in it. Returns false once it is too much. */
  allows(bytes: number, values?: number): boolean
  /** Lets the limit count the messages that a transport receives, and begin anew with each request that it sends. */
  watch<Watched extends Transport>(transport: Watched): Watched
}

const flooded = new WeakSet<Transport>()

/** Whether a transport was closed because its server sent too much. */
export const hasFlooded = (transport: Transport) => flooded.has(transport)

export function floodLimit(exceeded: () => void): FloodLimit {
  let bytes = MOST_BYTES - MOST_LISTED
  let values = 0
  let isExceeded = false
  let watched: Transport | undefined
  let [second, messages] = [0, 0]

  function end(): false {
    if (watched) flooded.add(watched)
    if (!isExceeded) exceeded()
    isExceeded = true
    return false
  }

  function countMessage(): void {
    const now = Math.floor(Date.now() / 1000)
    if (now !== second) [second, messages] = [now, 0]
    if (++messages > MOST_MESSAGES) end()
  }

  function renewFor({ method, params }: { method: string; params?: object }): void {
    messages = 0
    values = 0
    if (method === 'tools/call') bytes = 0
    // A list may have pages without end.
    else if (!params || !('cursor' in params)) bytes = Math.min(bytes, MOST_BYTES - MOST_LISTED)
  }

  return {
    allows(more, moreValues = 0) {
      bytes += more
      values += moreValues
      return !isExceeded && ((bytes <= MOST_BYTES && values <= MOST_VALUES) || end())
    },
    watch(transport) {
      watched = transport
      const send = transport.send.bind(transport)
      transport.send = (message, options) => {
        // A server can ask as often as it likes, so the answers to it don't count as requests.
        if ('method' in message) renewFor(message)
        return send(message, options)
      }
      transport.onmessage = countMessage
      return transport
    },
  }
}

const [LINE_BREAK, QUOTE, BACKSLASH] = Buffer.from('\n"\\')
/** Characters that stand before a value. A field has two of them. */
const STARTS = new Set(Buffer.from(',[{:'))

/**
 * Returns a function that counts the values in a JSON text, to be called with each piece of it. Long texts are fast to parse,
 * many small values are not. Fields count twice, since they take the most time.
 */
export function valueCounter(): (piece: Uint8Array) => number {
  let isInString = false
  let isEscaped = false
  return (piece) => {
    let values = 0
    for (let at = 0; at < piece.length; at++) {
      const byte = piece[at]
      if (isEscaped) isEscaped = false
      else if (byte === QUOTE) isInString = !isInString
      // No string goes on over a line break, so each message begins anew.
      else if (byte === LINE_BREAK) isInString = false
      else if (isInString) isEscaped = byte === BACKSLASH
      else if (STARTS.has(byte!)) values++
    }
    return values
  }
}

// A tool server may send whatever it likes, and all of it passes through the core's only thread. So a server that sends
// far more than it was asked for is cut off.

const MOST_BYTES = 16 * 1024 * 1024

export interface FloodLimit {
  /** Counts what the server has sent. Returns false once it is too much. */
  allows(bytes: number): boolean
  /** To be called with each request: the server may now send a long answer. */
  renew(): void
}

export function floodLimit(exceeded: () => void): FloodLimit {
  let bytes = 0
  return {
    allows(more) {
      if (bytes > MOST_BYTES) return false
      bytes += more
      if (bytes <= MOST_BYTES) return true
      exceeded()
      return false
    },
    renew() {
      if (bytes <= MOST_BYTES) bytes = 0
    },
  }
}

/** Tells the rooms above that something happened, without knowing them. */
export interface Hook<Payload extends unknown[]> {
  on(listener: (...payload: Payload) => void): () => void
  /** Never fails: what goes wrong in a listener reaches neither the teller nor the other listeners. */
  emit(...payload: Payload): void
}

export function createHook<Payload extends unknown[] = []>(): Hook<Payload> {
  const listeners = new Set<(...payload: Payload) => void>()
  return {
    on(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    emit(...payload) {
      // Listeners may be asynchronous: they too begin at once, and their failures end here.
      const tell = async (listener: (...payload: Payload) => void) => listener(...payload)
      for (const listener of [...listeners]) {
        tell(listener).catch((error) => console.error('[hook] a listener failed:', error))
      }
    },
  }
}

/** Lets a room tell the rooms above it that something has happened, without importing them. */
export interface Hook<Payload extends unknown[]> {
  on(listener: (...payload: Payload) => void): () => void
  /** Never throws: an error in a listener affects neither the caller nor the other listeners. */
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
      // The async function also catches the errors of asynchronous listeners. All listeners still begin at once.
      const tell = async (listener: (...payload: Payload) => void) => listener(...payload)
      for (const listener of [...listeners]) {
        tell(listener).catch((error) => console.error('[hook] a listener failed:', error))
      }
    },
  }
}

/** Tells the rooms above that something happened, without knowing them. */
export interface Hook<Payload extends unknown[]> {
  on(listener: (...payload: Payload) => void): () => void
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
      for (const listener of [...listeners]) listener(...payload)
    },
  }
}

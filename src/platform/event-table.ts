type Listener = (...args: never[]) => void

/** The listeners of some events. `on` returns a function that removes the listener again. */
export interface EventTable<Events extends Record<keyof Events, Listener>> {
  on<E extends keyof Events>(event: E, listener: Events[E]): () => void
  emit<E extends keyof Events>(event: E, ...args: Parameters<Events[E]>): void
  forget(...events: (keyof Events)[]): void
}

export function createEventTable<Events extends Record<keyof Events, Listener>>(): EventTable<Events> {
  const listeners = new Map<keyof Events, Set<Listener>>()
  return {
    on(event, listener) {
      const registered = listeners.get(event) ?? new Set()
      listeners.set(event, registered.add(listener))
      return () => registered.delete(listener)
    },
    emit(event, ...args) {
      for (const listener of [...(listeners.get(event) ?? [])])
        (listener as (...args: unknown[]) => void)(...args)
    },
    forget(...events) {
      for (const event of events) listeners.delete(event)
    },
  }
}

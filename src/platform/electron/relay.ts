import { EventEmitter } from 'node:events'

type Listener = (...payload: never[]) => void

/** Hands Electron's events on under the names and payloads that the core knows. */
export interface Relay<Events extends { [E in keyof Events]: Listener }> {
  on<E extends keyof Events & string>(event: E, listener: Events[E]): () => void
  emit<E extends keyof Events & string>(event: E, ...payload: Parameters<Events[E]>): void
  forget(event: keyof Events & string): void
}

export function createRelay<Events extends { [E in keyof Events]: Listener }>(): Relay<Events> {
  const emitter = new EventEmitter().setMaxListeners(0)
  return {
    on(event, listener: Listener) {
      emitter.on(event, listener as () => void)
      return () => emitter.off(event, listener as () => void)
    },
    emit: (event, ...payload) => void emitter.emit(event, ...payload),
    forget: (event) => void emitter.removeAllListeners(event),
  }
}

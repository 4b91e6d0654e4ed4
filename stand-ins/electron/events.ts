import { EventEmitter } from 'node:events'

/** The event that listeners get. They can call `preventDefault` to prevent what it announces. */
export function createEvent<Details extends object>(details?: Details) {
  const event = {
    ...(details as Details),
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true
    },
  }
  return event
}

/** Makes a module of Electron that also emits events. */
export function withEvents<Members extends object>(members: Members): EventEmitter & Members {
  return Object.assign(new EventEmitter(), members)
}

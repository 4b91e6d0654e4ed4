import { EventEmitter } from 'node:events'

/** The event that listeners get; what they prevent does not happen. */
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

/** A module of Electron that tells what happens. */
export function withEvents<Members extends object>(members: Members): EventEmitter & Members {
  return Object.assign(new EventEmitter(), members)
}

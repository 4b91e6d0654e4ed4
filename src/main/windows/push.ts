import { desktop } from '../../platform/desktop.ts'
import type { EventName, PushedEvents } from '../../shared/contract/events.ts'

/** Pushes an event to the page of every open window, whatever screen it shows. */
export function pushToAll<E extends EventName>(event: E, ...payload: PushedEvents[E]): void {
  for (const window of desktop.windows.all()) window.send(event, ...payload)
}

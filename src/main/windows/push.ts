import { type AskingPage, type DesktopWindow, desktop } from '../../platform/desktop.ts'
import type { EventName, PushedEvents } from '../../shared/contract/events.ts'

/** Pushes an event to the page of every open window, whatever screen it shows. */
export function pushToAll<E extends EventName>(event: E, ...payload: PushedEvents[E]): void {
  pushToOthers(null, event, ...payload)
}

/** Pushes an event to every window but `cause`, whose page has caused the event and may already know more. */
export function pushToOthers<E extends EventName>(
  cause: DesktopWindow | null,
  event: E,
  ...payload: PushedEvents[E]
): void {
  for (const window of desktop.windows.all()) if (window !== cause) window.send(event, ...payload)
}

/** Pushes an event only to the page that has sent a request, for example to tell how far the request is. */
export function pushToPage<E extends EventName>(
  page: AskingPage,
  event: E,
  ...payload: PushedEvents[E]
): void {
  page.send(event, ...payload)
}

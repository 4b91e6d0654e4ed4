// The requests that the core can't answer yet, and the events that it doesn't push yet. A request in this list has no handler,
// and pages don't show what would need it. Whoever builds a missing part removes its names here; in the end the lists are empty.

import type { AnsweredChannel, Channel } from './requests.ts'

export const requestsToCome = [
  // meetings
  'home:captureStats',
  // assistant, memory and workspaces
  'bot:mood',
] as const

export const eventsToCome = ['bot:delta'] as const

/** Whether the core can answer this request. If not, a page doesn't show what needs it. */
export function hasLanded<C extends Channel | (typeof requestsToCome)[number]>(
  channel: C,
): channel is C & AnsweredChannel {
  return !(requestsToCome as readonly string[]).includes(channel)
}

// What the user is told while the local service doesn't answer. Every screen uses these words.

import type { LocalServiceStatus } from './contract/system.ts'

export const SERVICE_STARTING =
  "Ombrel's background service is still starting — first launch can take a minute."
export const SERVICE_OFFLINE =
  "Ombrel's background service is offline — meeting notes are paused until it's back."
export const SERVICE_LOST = `${SERVICE_OFFLINE} Everything captured so far is saved.`

/** Why nothing can be recorded now; null if the local service answers. */
export function serviceProblem({ reachable, isStarting }: LocalServiceStatus): string | null {
  if (reachable) return null
  return isStarting ? SERVICE_STARTING : SERVICE_OFFLINE
}

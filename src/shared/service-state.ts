// What is said while the local service does not answer: the same words wherever it matters.

import type { LocalServiceStatus } from './contract/system.ts'

export const SERVICE_STARTING =
  "Ombrel's background service is still starting — first launch can take a minute."
export const SERVICE_OFFLINE =
  "Ombrel's background service is offline — meeting notes are paused until it's back."
export const SERVICE_LOST = `${SERVICE_OFFLINE} Everything captured so far is saved.`

/** Why nothing can be recorded just now; null when the service answers. */
export function serviceProblem({ reachable, isStarting }: LocalServiceStatus): string | null {
  if (reachable) return null
  return isStarting ? SERVICE_STARTING : SERVICE_OFFLINE
}

import { refreshAllowRules } from '../ai-apps/allow-rules.ts'
import { pushToAll } from '../windows/push.ts'

/** Tells all pages that the user has signed in or out, or that an outside service was connected or disconnected. */
export function broadcastConnectionsChanged(): void {
  pushToAll('connections-changed')
  // Another service brings other tools.
  refreshAllowRules()
}

import { pushToAll } from '../windows/push.ts'

/** The user signed in or out, or an outside service was connected or disconnected. */
export function broadcastConnectionsChanged(): void {
  pushToAll('connections-changed')
}

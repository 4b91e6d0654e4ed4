// Who shares the screen in the running meeting: the moment to offer that its text be read.

import type { LiveSharing } from '../../../shared/contract/recording.ts'
import { pushToAll } from '../../windows/push.ts'
import { shown } from './shown-speakers.ts'
import { isMonitorUsable } from './speaker-monitor.ts'

let sessionId: string | null = null
let lastTold = ''

export function followSharing(id: string | null): void {
  sessionId = id
}

export function currentSharing(): LiveSharing | null {
  if (!sessionId) return null
  const { sharing, isAllowed } = shown()
  return { sessionId, ...sharing, axAvailable: isAllowed !== false && isMonitorUsable() }
}

/** Tells the windows when something has changed. */
export function tellSharing(): void {
  const sharing = currentSharing()
  const now = JSON.stringify(sharing)
  if (sharing && now !== lastTold) pushToAll('live:sharing', sharing)
  lastTold = now
}

/** Who comes last in each workspace's queue. */
const last = new Map<string, Promise<void>>()

export function isWorkspaceLocked(workspaceId: string): boolean {
  return last.has(workspaceId)
}

/**
 * Waits until nobody else works in the workspace. The returned function must be called when the work is done. `mustWait` is only
 * called if somebody else is at work.
 */
export async function acquireWorkspaceLock(workspaceId: string, mustWait?: () => void): Promise<() => void> {
  const before = last.get(workspaceId)
  const { promise, resolve } = Promise.withResolvers<void>()
  last.set(workspaceId, promise)
  if (before) mustWait?.()
  await before
  return () => {
    if (last.get(workspaceId) === promise) last.delete(workspaceId)
    resolve()
  }
}

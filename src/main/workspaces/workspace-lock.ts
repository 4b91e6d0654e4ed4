// Who works in a workspace right now.

import { realpathSync } from 'node:fs'
import { conversation } from '../chat/conversation.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { likeName } from '../foundation/file-name.ts'
import { getWorkspace } from './workspaces.ts'

interface Holder {
  id: string
  path: string
  released: Promise<void>
}

/** Who works in a workspace or waits for it, in the order in which they came. */
const holders = new Set<Holder>()

/**
 * Waits until nobody else works in the workspace, or in one that lies inside or around it: otherwise nobody could tell who has changed
 * what. The returned function must be called when the work is done. `mustWait` is only called if somebody else is at work.
 */
export async function acquireWorkspaceLock(workspaceId: string, mustWait?: () => void): Promise<() => void> {
  const { promise: released, resolve } = Promise.withResolvers<void>()
  const own = { id: workspaceId, path: placeOf(workspaceId), released }
  const before = [...holders].filter((other) => overlap(own, other))
  holders.add(own)
  if (before.length > 0) mustWait?.()
  await Promise.all(before.map((other) => other.released))
  return () => {
    holders.delete(own)
    resolve()
  }
}

function overlap(one: Holder, other: Holder): boolean {
  return one.id === other.id || one.path.startsWith(other.path) || other.path.startsWith(one.path)
}

/** Returns the real path with a slash at the end. */
function placeOf(workspaceId: string): string {
  const path = getWorkspace(workspaceId)?.path ?? `unknown ${workspaceId}`
  try {
    return `${likeName(realpathSync(path))}/`
  } catch {
    return `${likeName(path)}/`
  }
}

const AT_WORK = {
  en: 'A teammate is working there right now — cancel it in Chat, or wait until it is done.',
  zh: '有队友正在那里干活。在聊天里取消它，或者等它做完。',
}

/**
 * Throws an error for the user while an agent works in a workspace. The agent keeps the rights with which it was started, so until it
 * has ended, no screen may show others.
 */
export async function refuseWhileAtWork(workspaceId: string): Promise<void> {
  const { rows } = await conversation()
  const isAtWork = rows.some(({ run }) => run?.state === 'running' && run.workspace?.id === workspaceId)
  if (isAtWork || [...holders].some(({ id }) => id === workspaceId)) {
    throw new ErrorForUser(AT_WORK)
  }
}

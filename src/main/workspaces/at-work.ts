import { conversation } from '../chat/conversation.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { isWorkspaceLocked } from './workspace-lock.ts'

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
  if (isAtWork || isWorkspaceLocked(workspaceId)) {
    throw new ErrorForUser(AT_WORK)
  }
}

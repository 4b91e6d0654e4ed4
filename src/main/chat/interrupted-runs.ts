// Runs of coding agents end when the application quits. The next start marks them as interrupted in the conversation.

import type { AgentRun } from '../../shared/contract/bot-chat.ts'
import { languageOfText } from '../../shared/words/language-of-text.ts'
import type { Conversation } from './conversation.ts'

const INTERRUPTED = { en: 'Interrupted when the app quit.', zh: '应用退出时被打断了。' }

/** `storedAt` is when the conversation was written last, so that the application was surely still running. */
export function closeInterrupted(chat: Conversation, storedAt: number): void {
  const running = chat.rows.filter(({ run }) => run?.state === 'running')
  for (const row of running) chat.change(row, { run: interrupted(row.run!, row.content, storedAt) })
  // If this can't be stored, the next start does it again.
  if (running.length > 0) chat.store().catch(() => {})
}

function interrupted(run: AgentRun, words: string, storedAt: number): AgentRun {
  const error = INTERRUPTED[languageOfText(run.task || words)]
  const undoSince = run.undoSince ?? (run.snapshotId ? storedAt : undefined)
  return { ...run, state: 'failed', error, endedAt: undefined, undoSince }
}

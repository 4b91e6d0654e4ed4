// Runs of coding agents end when the application quits. The next start marks them as interrupted in the conversation.

import type { AgentRun } from '../../shared/contract/chat.ts'
import { languageOfText } from '../../shared/words/language-of-text.ts'
import type { Conversation } from './conversation.ts'

const LOST_TASK =
  'The previous background task was interrupted when the app quit and its result was lost — ask me to run it again.'

const INTERRUPTED = { en: 'Interrupted when the app quit.', zh: '应用退出时被打断了。' }

export function closeInterrupted(chat: Conversation): void {
  const running = chat.rows.filter(({ run }) => run?.state === 'running')
  for (const row of running) chat.change(row, { run: interrupted(row.run!, row.content) })
  // If this can't be stored, the next start does it again.
  if (chat.rows.at(-1)?.interim) void chat.add({ role: 'system', content: LOST_TASK })
  else if (running.length > 0) chat.store().catch(() => {})
}

function interrupted(run: AgentRun, words: string): AgentRun {
  const error = INTERRUPTED[languageOfText(run.task || words)]
  // Nobody knows when the run ended. Undoing it needs a time all the same, to find the files that were changed
  // afterwards.
  const undoSince = run.undoSince ?? (run.snapshotId ? Date.now() : undefined)
  return { ...run, state: 'failed', error, endedAt: undefined, undoSince }
}

// Nothing runs any more that ran when the application quit. The next start says so in the conversation.

import type { AgentRun } from '../../shared/contract/chat.ts'
import { languageOfText } from '../../shared/words/language-of-text.ts'
import type { Conversation } from './conversation.ts'

const LOST_TASK =
  'The previous background task was interrupted when the app quit and its result was lost — ask me to run it again.'

const INTERRUPTED = { en: 'Interrupted when the app quit.', zh: '应用退出时被打断了。' }

export function closeInterrupted(chat: Conversation): void {
  const running = chat.rows.filter(({ run }) => run?.state === 'running')
  for (const row of running) chat.change(row, { run: interrupted(row.run!, row.content) })
  // What can't be stored is closed again by the next start.
  if (chat.rows.at(-1)?.interim) void chat.add({ role: 'system', content: LOST_TASK })
  else if (running.length > 0) chat.store().catch(() => {})
}

function interrupted(run: AgentRun, words: string): AgentRun {
  const error = INTERRUPTED[languageOfText(run.task || words)]
  // When it really ended is not known, and undoing asks which files were changed since.
  const undoSince = run.undoSince ?? (run.snapshotId ? Date.now() : undefined)
  return { ...run, state: 'failed', error, endedAt: undefined, undoSince }
}

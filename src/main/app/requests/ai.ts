/*
 * Serves the requests for AI sessions: the list, the picking of an export, and the import of one
 * by an id that is read as text.
 */
import type { AiRequests } from '../../../shared/contract/ai.ts'
import { text } from '../../../shared/untrusted.ts'
import { listAiSessions } from '../../documents/ai-chats/claude-code-chats.ts'
import { importAiSession, pickClaudeExport } from '../../documents/ai-chats/import-chat.ts'
import type { HandlersOf } from './handlers.ts'

export const aiHandlers: HandlersOf<AiRequests> = {
  'ai:sessions': listAiSessions,
  'ai:pickExport': pickClaudeExport,
  'ai:importSession': (id) => importAiSession(text(id)),
}

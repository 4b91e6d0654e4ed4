import { createRef } from 'react'
import { flushSync } from 'react-dom'
import type { AgentId } from '../../../src/shared/agent-profiles.ts'
import { putCaret } from '../../ui/fields/put-caret.ts'
import { changeDraft, useChat } from '../chat-state.ts'
import { withMention } from './agent-mention.ts'

export const messageField = createRef<HTMLTextAreaElement>()

/** Mentions an agent at the caret of the message, where the user can go on writing. */
export function insertMention(id: AgentId): void {
  const field = messageField.current!
  const { text, caret } = withMention(useChat.getState().draft.text, field.selectionStart, id)
  flushSync(() => changeDraft({ text }))
  putCaret(field, caret)
}

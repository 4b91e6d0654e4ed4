import { memo } from 'react'
import { AssistantRow } from './assistant-row.tsx'
import type { ChatRow } from './messages.ts'
import { SystemLine } from './system-line.tsx'
import { UserRow } from './user-row.tsx'

interface MessageRowProps {
  row: ChatRow
  /** Whether the suggested answers are shown. Only one row has them, and only while the assistant is not working. */
  hasChips: boolean
  /** Says why the message has to wait. Empty if another row says so. */
  waiting?: string
}

export const MessageRow = memo(function MessageRow({ row, hasChips, waiting }: MessageRowProps) {
  if (row.role === 'user') return <UserRow row={row} waiting={waiting} />
  if (row.role === 'assistant') return <AssistantRow row={row} hasChips={hasChips} />
  return <SystemLine>{row.content}</SystemLine>
})

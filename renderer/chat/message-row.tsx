import { memo } from 'react'
import { AssistantRow } from './assistant-row.tsx'
import type { ChatRow } from './chat-state.ts'
import { SystemLine } from './system-line.tsx'
import { UserRow } from './user-row.tsx'

interface MessageRowProps {
  row: ChatRow
  /** They can be tapped only in one row, and only while no turn runs. */
  hasChips: boolean
  /** For what the message waits; empty when that is said elsewhere. */
  waiting?: string
}

export const MessageRow = memo(function MessageRow({ row, hasChips, waiting }: MessageRowProps) {
  if (row.role === 'user') return <UserRow row={row} waiting={waiting} />
  if (row.role === 'assistant') return <AssistantRow row={row} hasChips={hasChips} />
  return <SystemLine>{row.content}</SystemLine>
})

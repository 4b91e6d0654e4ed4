// The messages of the conversation as the page has them, and the one that the user is writing.

import type { ListedMessage } from '../../src/shared/contract/bot-chat.ts'
import { isOfTask, isUnasked } from '../../src/shared/tasks/task-line.ts'

export interface ChatRow extends ListedMessage {
  /** The pictures, if the message was written on this page. For others, the core has to be asked. */
  images?: string[]
  /** The time stamp that the page has given a new message. Once the core has stored the message, `ts` is the core's. */
  ownTs?: number
  isSending?: boolean
  /** What the user has pasted into a message that they have written on this page. */
  pasted?: string[]
  /** Why the message could not be sent. */
  problem?: string
}

export interface AttachedFile {
  name: string
  path: string
  size: number
}

export interface Draft {
  text: string
  /** Pictures as `data:` URLs. */
  images: string[]
  /** Pictures that are still being made smaller. They resolve to null if the file is no picture. */
  coming: Promise<string | null>[]
  files: AttachedFile[]
  /** What the user has pasted into the text. Somebody else may have written it. */
  pasted: string[]
}

export const EMPTY_DRAFT: Draft = { text: '', images: [], coming: [], files: [], pasted: [] }

/** The card of a run that was not finished offers to try again by itself. */
export function canAskAgentAgain({ run }: Pick<ChatRow, 'run'>): boolean {
  return run !== undefined && !run.role && (run.state === 'failed' || run.state === 'cancelled')
}

export function isAnswerTo(asked: ChatRow, row: ChatRow, above?: ChatRow): boolean {
  const { role, answers } = row
  if (role !== 'assistant' || isOfTask(row, above)) return false
  // A reply below a message may answer an earlier one, if the message was written while the assistant was still working on that.
  return answers === undefined || (answers !== null && answers >= asked.ts)
}

/** Such a chip names what it is about, so it can still be tapped when something else was said since. */
const hasActions = ({ suggestions = [] }: ChatRow) =>
  suggestions.some((chip) => /^\[(?:act|loop)_/.test(chip))

/**
 * Returns the rows whose suggested answers can be clicked. Those in plain words answer the newest row, or one above it if
 * Ombrel has only said something by itself since. What the user writes ends all of them.
 */
export function rowsWithChips(rows: ChatRow[]): ChatRow[] {
  const since = rows.findLastIndex(({ role }) => role === 'user')
  const newest = rows.findLast(
    (row, at) => (row.suggestions?.length ?? 0) > 0 || !isUnasked(row, rows[at - 1]),
  )
  return rows.filter((row, at) => row === newest || (at > since && hasActions(row)))
}

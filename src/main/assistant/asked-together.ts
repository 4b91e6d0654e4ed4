import type { BotMessage } from '../../shared/contract/chat.ts'

/**
 * What the user wrote while the assistant was busy gets one answer, so all that came with it belongs to the same turn. What
 * got none before does not.
 */
export function askedTogether(rows: readonly BotMessage[]): readonly BotMessage[] {
  return rows.slice(rows.findLastIndex(({ role }) => role !== 'user') + 1)
}

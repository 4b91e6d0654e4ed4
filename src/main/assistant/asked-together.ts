import type { BotMessage } from '../../shared/contract/chat.ts'

/**
 * What the user wrote while the assistant was busy gets one answer, so all that came with it belongs to the same turn. What
 * failed before does not: a picture that no model takes would have every later message fail too.
 */
export function askedTogether(rows: readonly BotMessage[]): readonly BotMessage[] {
  return rows.slice(rows.findLastIndex(({ role }) => role !== 'user') + 1)
}

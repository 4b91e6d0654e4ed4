import type { BotMessage } from '../../../shared/contract/chat.ts'
import { recordLoopsTakenUp } from '../../followups/loop-answers.ts'
import { recordActivity, recordContactsIn } from '../../memory/learning/habits.ts'
import { recordCommitmentsTakenUp } from '../../tasks/commitment-mentions.ts'
import { ownWords } from '../trust/own-words.ts'
import { countMessage } from './familiarity.ts'

/** Tells those who learn from what the user speaks of, and when. None of them may keep the user from an answer. */
export function hearUser(row: BotMessage, rowsInChat: number): void {
  const message = row.content
  const listeners = [
    () => countMessage(rowsInChat),
    () => recordCommitmentsTakenUp(message),
    () => recordLoopsTakenUp(message),
    // An address in what was pasted, or in a chip, is not one that the user has given.
    () => recordContactsIn(ownWords([row]).join('')),
    () => recordActivity(),
  ]
  for (const tell of listeners) {
    try {
      tell()
    } catch (error) {
      console.warn('[bot] a message was not noted:', error)
    }
  }
}

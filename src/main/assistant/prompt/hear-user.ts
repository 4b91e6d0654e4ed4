import type { BotMessage } from '../../../shared/contract/chat.ts'
import { noteUserSaid } from '../../followups/loop-answers.ts'
import { noteActivity, noteContactsIn } from '../../memory/learning/habits.ts'
import { noteUserMessage } from '../../tasks/commitment-mentions.ts'
import { ownWords } from '../trust/own-words.ts'
import { countMessage } from './familiarity.ts'

/** Tells those who learn from what the user speaks of, and when. None of them may keep the user from an answer. */
export function hearUser(row: BotMessage, rowsInChat: number): void {
  const message = row.content
  const listeners = [
    () => countMessage(rowsInChat),
    () => noteUserMessage(message),
    () => noteUserSaid(message),
    // An address in what was pasted, or in a chip, is not one that the user has given.
    () => noteContactsIn(ownWords([row]).join('')),
    () => noteActivity(),
  ]
  for (const tell of listeners) {
    try {
      tell()
    } catch (error) {
      console.warn('[bot] a message was not noted:', error)
    }
  }
}

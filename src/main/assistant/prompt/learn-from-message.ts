import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { recordLoopsInUserMessage } from '../../followups/loop-answers.ts'
import { recordActivity, recordContactsIn } from '../../memory/learning/habits.ts'
import { recordCommitmentsInUserMessage } from '../../tasks/commitment-mentions.ts'
import { countMessage } from '../persona/familiarity.ts'
import { ownWords } from '../trust/own-words.ts'

/** Records what can be learned from a message of the user. No failure here may prevent the answer. */
export function learnFromMessage(row: BotMessage, rowsInChat: number): void {
  const message = row.content
  const records = [
    () => countMessage(rowsInChat),
    () => recordCommitmentsInUserMessage(message),
    () => recordLoopsInUserMessage(message),
    // Only the user's own words count: an address in a pasted text or in a chip may come from somebody else.
    () => recordContactsIn(ownWords([row]).join('')),
    () => recordActivity(),
  ]
  for (const save of records) {
    try {
      save()
    } catch (error) {
      console.warn('[bot] a message was not noted:', error)
    }
  }
}

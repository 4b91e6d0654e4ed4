import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { recordLoopsInUserMessage } from '../../followups/loop-answers.ts'
import { recordActivity, recordContactsIn } from '../../memory/learning/habits.ts'
import { recordCommitmentsInUserMessage } from '../../tasks/commitment-mentions.ts'
import { countMessage } from '../persona/familiarity.ts'
import { ownWords, tapTest } from '../trust/own-words.ts'

/** Records what can be learned from a message of the user, which is one of these rows. No failure here may prevent the answer. */
export function learnFromMessage(row: BotMessage, rows: readonly BotMessage[]): void {
  const message = row.content
  const records = [
    () => countMessage(rows.length),
    () => recordCommitmentsInUserMessage(message),
    () => recordLoopsInUserMessage(message),
    // Only the user's own words count: an address in a pasted text or in a chip may come from somebody else.
    () => recordContactsIn(tapTest(rows)(row) ? '' : ownWords([row]).join('')),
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

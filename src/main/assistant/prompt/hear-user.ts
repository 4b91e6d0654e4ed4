import { noteUserSaid } from '../../followups/loop-answers.ts'
import { noteActivity, noteContactsIn } from '../../memory/learning/habits.ts'
import { noteUserMessage } from '../../tasks/commitment-mentions.ts'
import { countMessage } from './familiarity.ts'

/** Tells those who learn from what the user speaks of, and when. None of them may keep the user from an answer. */
export function hearUser(message: string, rowsInChat: number): void {
  const listeners = [
    () => countMessage(rowsInChat),
    () => noteUserMessage(message),
    () => noteUserSaid(message),
    () => noteContactsIn(message),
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

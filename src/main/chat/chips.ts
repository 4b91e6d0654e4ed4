// Chips are the suggestions below a message that the user can tap. In the text of a message they are its last lines.

import { splitChips } from '../../shared/chat/chips.ts'
import { conversation } from './conversation.ts'

export const LABEL_CHARS = 80
const ACTION_CHARS = 140

/** Chips that approve a prepared action or close a follow-up. Only Ombrel itself may offer them, never a model. */
const OWN_ACTION = /^\[\s*(?:act|loop)_/i

/**
 * Characters that nobody sees but a model can read, and some that show a text in another order. A tap would approve
 * more than the chip says.
 */
const UNSEEN = /[\u{e0000}-\u{e0fff}\u202a-\u202e\u2066-\u2069]/u

/** Separates a message of the assistant from its chips. `isOurs` is for texts that no model wrote. */
export function takeChips(words: string, { isOurs = false } = {}): { text: string; chips: string[] } {
  return splitChips(words, (chip) => {
    if (!isOurs && (OWN_ACTION.test(chip) || UNSEEN.test(chip))) return false
    return chip.length <= (chip.startsWith('[') ? ACTION_CHARS : LABEL_CHARS)
  })
}

/** Removes the chips of a message of which the user has tapped one, so that they aren't offered again. */
export async function removeAnsweredChips(action: string, argument: string): Promise<void> {
  const chat = await conversation()
  const isTapped = (chip: string) => chip.startsWith(`[${action}:${argument}]`)
  const row = chat.rows.findLast(({ suggestions }) => suggestions?.some(isTapped))
  if (!row) return
  chat.change(row, { suggestions: undefined })
  chat.storeSoon()
}

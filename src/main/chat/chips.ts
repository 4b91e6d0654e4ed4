import { splitChips } from '../../shared/chat/action-chip.ts'

const LABEL_CHARS = 80
const ACTION_CHARS = 140

/** These carry out what was held back and close what is open: only Ombrel itself may offer them. */
const OWN_ACTION = /^\[\s*(?:act|loop)_/i

/** Takes the chips off what the assistant says. `isOurs` is for texts that no model wrote. */
export function takeChips(words: string, { isOurs = false } = {}): { text: string; chips: string[] } {
  return splitChips(words, (chip) => {
    if (!isOurs && OWN_ACTION.test(chip)) return false
    return chip.length <= (chip.startsWith('[') ? ACTION_CHARS : LABEL_CHARS)
  })
}

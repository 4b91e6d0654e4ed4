import type { Schedule } from '../contract/schedules.ts'
import { excerpt } from '../text.ts'

const OPENING = 'Remind me: '

/** The instruction of a task that has only these words to say. */
export function reminderOf(words: string): string {
  return OPENING + words
}

/** The words of such a task; null for one that has an instruction of its own. */
export function wordsToSay(instruction: string): string | null {
  return instruction.startsWith(OPENING) ? instruction.slice(OPENING.length) : null
}

/**
 * Whether a scheduled task only has to be said aloud when it is due. Everything else is for the assistant, whatever words stand in
 * it: "look through my mail and remind me which need a reply" is work.
 */
export function isPlainReminder(instruction: string): boolean {
  return wordsToSay(instruction) !== null
}

export const TASK_TITLE_CHARS = 80

/** What lists call a task: its title, or all of a note that was too long for one. */
export function taskName({ title, instruction }: Pick<Schedule, 'title' | 'instruction'>): string {
  const words = wordsToSay(instruction) ?? ''
  return excerpt(words, 0, TASK_TITLE_CHARS) === title ? words : title
}

/** What the user is reminded of: all that there is to say, under the name that it was given. */
export function reminderText({ title, instruction }: Pick<Schedule, 'title' | 'instruction'>): string {
  const words = wordsToSay(instruction) ?? ''
  if (words.toLowerCase().includes(title.toLowerCase())) return words
  return words ? `${title} — ${words}` : title
}

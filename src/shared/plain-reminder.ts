import type { Schedule } from './contract/schedules.ts'
import { excerpt } from './text.ts'

const LONGEST_MENTION = 160
/** Words of an instruction that gives the assistant something to look up or to write. */
const IS_WORK = /call_skill|search|digest|brief|reminders/

/** Whether a scheduled task only has to be said aloud when it is due. Everything else needs the assistant, and a network. */
export function isPlainReminder(instruction: string): boolean {
  const text = instruction.trim().toLowerCase()
  if (/^remind\b/.test(text)) return true
  if (/stand up|stretch/.test(text) && !text.includes('call_skill')) return true
  return /提醒|\bremind\b/.test(text) && text.length < LONGEST_MENTION && !IS_WORK.test(text)
}

const OPENING = 'Remind me: '

/** The instruction of a task that has only these words to say. */
export function reminderOf(words: string): string {
  return OPENING + words
}

/** The words of such a task; null for one that has an instruction of its own. */
export function wordsToSay(instruction: string): string | null {
  return instruction.startsWith(OPENING) ? instruction.slice(OPENING.length) : null
}

export const TASK_TITLE_CHARS = 80

/** What lists call a task: its title, or all of a note that was too long for one. */
export function taskName({ title, instruction }: Pick<Schedule, 'title' | 'instruction'>): string {
  const words = wordsToSay(instruction) ?? ''
  return excerpt(words, 0, TASK_TITLE_CHARS) === title ? words : title
}

/** What the user is reminded of: the title, or all of a note that was too long for one. */
export function reminderText({ title, instruction }: Pick<Schedule, 'title' | 'instruction'>): string {
  const words = wordsToSay(instruction)
  return words?.startsWith(title) ? words : title
}

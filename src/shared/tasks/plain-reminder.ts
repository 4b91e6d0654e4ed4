// A plain reminder is a scheduled task that only shows some words to the user when it is due. All other tasks are instructions
// for the assistant.

import type { Schedule } from '../contract/bot-schedules.ts'
import { retold } from '../dates/retold.ts'
import { excerpt } from '../text.ts'
import { EAST_ASIAN } from '../words/east-asian.ts'
import { terms } from '../words/terms.ts'

const OPENING = 'Remind me: '

/** The instruction of a plain reminder with these words. */
export function reminderOf(words: string): string {
  return OPENING + words
}

/** The words of a plain reminder; null if the instruction is one for the assistant. */
export function wordsToSay(instruction: string): string | null {
  return instruction.startsWith(OPENING) ? instruction.slice(OPENING.length) : null
}

/**
 * Whether an instruction is that of a plain reminder. Only its beginning counts: "look through my mail and remind me which need a
 * reply" is work for the assistant.
 */
export function isPlainReminder(instruction: string): boolean {
  return wordsToSay(instruction) !== null
}

const AS_REMINDER =
  /^.{0,10}?(?:\bremind\b(?: (?:me|them|the user)\b)?(?: (?:to|that|of|about)\b)?|提醒(?:我|用户)?)[\s:：,，]*(.+)/is

/**
 * Returns the plain reminder that stands in for a task while the assistant can't be reached, if its instruction begins like one: "Remind me
 * to stretch", "每天提醒我喝水". Null for other tasks.
 */
export function asReminder(task: Schedule): Schedule | null {
  const words = AS_REMINDER.exec(task.instruction.trim())?.[1]
  return words ? { ...task, instruction: reminderOf(words) } : null
}

export const TASK_TITLE_CHARS = 80

/** The name of a task in lists: its title, or all words of a reminder if the title is only their beginning. */
export function taskName({ title, instruction }: Pick<Schedule, 'title' | 'instruction'>): string {
  const words = wordsToSay(instruction) ?? ''
  return excerpt(words, 0, TASK_TITLE_CHARS) === title ? words : title
}

/** The same as one reads it `now`. A reminder is worded for the moment when it rings, so that "today" may be tomorrow. */
export function taskNameNow(task: Pick<Schedule, 'title' | 'instruction' | 'spec'>, now: Date): string {
  const { instruction, spec } = task
  const name = taskName(task)
  return spec.kind === 'once' && isPlainReminder(instruction) ? retold(name, new Date(spec.at), now) : name
}

const SINGLE = /(?<![\p{L}\p{N}])\p{N}(?![\p{L}\p{N}])/gu
const CHARACTER = new RegExp(`[${EAST_ASIAN}]`, 'g')
/** The words of a text, and the "7" of "bus 7". Of Chinese, it is each character: a short title leaves some of them out. */
const partsOf = (text: string) => [...terms(text.replace(CHARACTER, '$& ')), ...(text.match(SINGLE) ?? [])]

/** What a reminder shows: its words, after the title if they don't contain it. */
export function reminderText({ title, instruction }: Pick<Schedule, 'title' | 'instruction'>): string {
  const words = wordsToSay(instruction) ?? ''
  // "喝水提醒" has nothing to add to a reminder of "喝水".
  const said = new Set(partsOf(`Reminder 提醒 ${words}`))
  // The title may be cut off in the middle of a word.
  const isSaid = words.includes(title) || partsOf(title).every((part) => said.has(part))
  if (isSaid && words) return words
  return words ? `${title} — ${words}` : title
}

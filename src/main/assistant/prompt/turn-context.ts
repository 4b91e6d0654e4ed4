// What the assistant is told beside the chat for this one turn. It follows the chat, since it is new each time.

import type { ChatMessage } from '../../../shared/contract/assistant.ts'
import { fullDate, timeOfDay } from '../../../shared/day-labels.ts'

const HEAD =
  "[Context from Ombrel's own system for this turn — NOT written by the user. The user's message is the one above; answer that.]"

/** What Ombrel itself tells the model in the course of a turn. A system message would change how the request begins. */
export function contextMessage(...parts: string[]): ChatMessage {
  return { role: 'user', content: [HEAD, ...parts.filter(Boolean)].join('\n\n') }
}

/** The last hour of each part of the day. */
const DAYPARTS: [lastHour: number, name: string][] = [
  [4, 'late night'],
  [8, 'early morning'],
  [11, 'morning'],
  [13, 'midday'],
  [17, 'afternoon'],
  [22, 'evening'],
  [23, 'late night'],
]

const MINUTE_MS = 60_000

export function clockLine(now = new Date()): string {
  const [, daypart] = DAYPARTS.find(([lastHour]) => now.getHours() <= lastHour)!
  const minute = now.getTime() - (now.getTime() % MINUTE_MS)
  return `Today is ${fullDate(now)}. Local time now: ${timeOfDay(now)} (${daypart}). Current epoch ms (minute-rounded): ${minute}.`
}

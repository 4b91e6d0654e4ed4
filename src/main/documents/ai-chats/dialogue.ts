// A conversation with an AI application as plain text, short enough for a page.

import { excerpt, inOneLine } from '../../../shared/text.ts'

export interface Turn {
  isUser: boolean
  text: string
}

const MSG_CAP = 1200
const TOTAL_CAP = 15_000
const LEAST_CHARS = 200

/** Of a long conversation the beginning and the end are kept. Throws when it has next to nothing to say. */
export function dialogueOf(turns: Turn[], kind: 'session' | 'chat'): string {
  const dialogue = turns.map(({ isUser, text }) => `${isUser ? 'USER' : 'AI'}: ${cut(text)}`).join('\n\n')
  if (dialogue.trim().length < LEAST_CHARS) throw new Error(`This ${kind} has no real dialogue to import.`)
  if (dialogue.length <= TOTAL_CAP) return dialogue
  const omitted = kind === 'session' ? '[… middle of the session omitted …]' : '[… middle omitted …]'
  const beginning = excerpt(dialogue, 0, TOTAL_CAP * 0.55)
  const end = excerpt(dialogue, dialogue.length - TOTAL_CAP * 0.4, dialogue.length)
  return [beginning, omitted, end].join('\n\n')
}

function cut(text: string): string {
  return text.length > MSG_CAP ? `${excerpt(text, 0, MSG_CAP)} …` : text
}

/** A message as a line of a list. */
export function previewOf(message: string): string {
  return excerpt(inOneLine(message.slice(0, 2000)), 0, 160)
}

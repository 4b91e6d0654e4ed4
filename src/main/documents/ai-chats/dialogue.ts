// Turns a conversation with an AI application into plain text that is short enough for a knowledge page.

import { excerpt, inOneLine } from '../../../shared/text.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'

export interface Turn {
  isUser: boolean
  text: string
}

const MESSAGE_CHARS = 1200
const TOTAL_CHARS = 15_000
const LEAST_CHARS = 200

/**
 * Returns the text. A long conversation loses its middle. Throws a sentence for the user if there is hardly any text.
 */
export function dialogueOf(turns: Turn[], kind: 'session' | 'chat'): string {
  const dialogue = turns
    .map(({ isUser, text }) => `${isUser ? 'USER' : 'AI'}: ${shortened(text)}`)
    .join('\n\n')
  if (dialogue.trim().length < LEAST_CHARS) {
    throw new ErrorForUser({
      en: `This ${kind} has no real dialogue to import.`,
      zh: '这段对话几乎没有内容，没什么可导入的。',
    })
  }
  if (dialogue.length <= TOTAL_CHARS) return dialogue
  const omitted = kind === 'session' ? '[… middle of the session omitted …]' : '[… middle omitted …]'
  const beginning = excerpt(dialogue, 0, TOTAL_CHARS * 0.55)
  const end = excerpt(dialogue, dialogue.length - TOTAL_CHARS * 0.4, dialogue.length)
  return [beginning, omitted, end].join('\n\n')
}

function shortened(text: string): string {
  return text.length > MESSAGE_CHARS ? `${excerpt(text, 0, MESSAGE_CHARS)} …` : text
}

/** Returns the beginning of a message as one line, for a list. */
export function previewOf(message: string): string {
  return excerpt(inOneLine(message.slice(0, 2000)), 0, 160)
}

// Keeps in one memory what was said of a matter on several days. The newest text stands first. What it leaves out of an older one
// without correcting it isn't lost: that one then stays below it, word for word, after its date.

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { dayOf } from '../../shared/dates/days.ts'
import { clip, inOneLine } from '../../shared/text.ts'
import {
  keepsTheRest,
  type MemoryText,
  retells,
  saysAllOf,
  statementOf,
  stillSays,
  withoutOutdated,
} from './kept-words.ts'

export interface DatedText {
  text: string
  day: string
}

const EARLIER = /\n\nEarlier \(([\d-]+)\):\n/
const DESCRIPTION_CHARS = 200
/** Stands in a description before what `describe` has copied from the text. */
const BETWEEN = ' · '

/** The description of a memory without what was copied from its text. */
export function ownDescription({ description, body }: MemoryText): string {
  const own = description.split(BETWEEN)[0]!
  const isCopied = body && inOneLine(withoutOutdated(body)).startsWith(own.replace(/…$/, ''))
  return isCopied ? '' : own
}

/** The text of a memory that becomes a part of another one, with its description unless that only repeats the text. */
export function textToJoin(memory: MemoryEntry): DatedText {
  const [description, body] = [ownDescription(memory), memory.body]
  return {
    text: stillSays(body, description) ? body : `${description}\n${body}`.trim(),
    day: dayOf(memory.updatedAt),
  }
}

export const hasEarlier = (text: string) => EARLIER.test(text)

/** Returns the texts of different days of which a memory consists, the newest first. */
export function textsIn({ text, day }: DatedText): [DatedText, ...DatedText[]] {
  const [newest = '', ...older] = text.split(EARLIER)
  const dated = older.flatMap((one, at) => (at % 2 === 0 ? [{ text: older[at + 1]!, day: one }] : []))
  return [{ text: newest, day }, ...dated]
}

/**
 * The earlier texts of which a new one leaves out more than has been corrected since. `said` is what the user has said last of it; they may
 * also have corrected one of the texts in the one before it.
 */
export function notKept(now: string, earlier: DatedText[], said: string): DatedText[] {
  return earlier.filter(({ text: body }, index) => {
    const since = [said, ...earlier.slice(0, index).map(({ text }) => text)].join('\n')
    return !keepsTheRest(now, { description: '', body }, since)
  })
}

/** Adds to a text the earlier ones that don't stand there already. */
export function withEarlier(text: string, earlier: DatedText[]): string {
  return earlier.reduce((all, one) => {
    const isThere = inOneLine(withoutOutdated(all)).includes(inOneLine(withoutOutdated(one.text)))
    return isThere ? all : `${all}\n\nEarlier (${one.day}):\n${one.text}`
  }, text)
}

/**
 * Describes a memory whose text begins with another one. Most prompts show nothing else of it, so this has to tell all that still
 * holds: after the description of the other text comes what that leaves out.
 */
export function describe(memory: string, beginning: MemoryText): string {
  const [all, told] = [memory, statementOf(beginning)].map(inParts)
  const description = ownDescription(beginning)
  const isTold = retells({ description: '', body: told! }, description)
  const saysMore = isTold || !saysAllOf({ description: '', body: told! }, { description, body: '' })
  const rest = isTold ? all!.slice(told!.length).replace(/^[ ·]+/, '') : all
  return clip([saysMore && description, rest].filter(Boolean).join(BETWEEN), DESCRIPTION_CHARS)
}

/** A text in one line, in which one still sees where its parts begin. */
const inParts = (text: string) =>
  inOneLine(
    withoutOutdated(text)
      .trim()
      .replace(/:\n/g, ': ')
      .replace(/\s*\n\s*/g, BETWEEN),
  )

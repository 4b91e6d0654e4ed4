// The arguments of a call as lines for the user, who decides by them: no text may hide anything, and what there is no room
// for is counted.

import { isUtf8 } from 'node:buffer'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { isRecord, list, text } from '../../../shared/untrusted.ts'

const VALUE_CHARS = 600
const NAME_CHARS = 80
const MOST_FIELDS = 12
const DEEPEST = 5

/** A text as far as there is room for it, and how many of its characters are missing. */
export interface Shown {
  text: string
  hidden: number
}

export function shown(words: string, room = VALUE_CHARS): Shown {
  return cut(inSight(words), room)
}

export function shownInOneLine(words: string, room: number): Shown {
  return cut(inOneLine(inSight(words)), room)
}

function cut(words: string, room: number): Shown {
  const hidden = Math.max(0, words.length - room)
  return { text: hidden > 0 ? `${excerpt(words, 0, room)}…` : words, hidden }
}

/** Letters that no screen draws, but that programs read. */
const TAG_LETTERS = /[\u{e0020}-\u{e007e}]/gu
/** Marks without a shape, some of which turn round what follows them. The two that are left out belong to emoji. */
const SHAPELESS = /[[\p{Default_Ignorable_Code_Point}\p{Control}\u{fff9}-\u{fffb}]--[\n\t\u{fe0e}\u{fe0f}]]/gv

function inSight(words: string): string {
  return words
    .replace(/\r\n?|[\v\f\x85\u2028\u2029]/g, '\n')
    .replace(TAG_LETTERS, (letter) => String.fromCodePoint(letter.codePointAt(0)! - 0xe0000))
    .replace(SHAPELESS, '')
    .trim()
}

/** One line for each field that has a value. */
export function fieldLines(args: Record<string, unknown>, room?: number): Shown[] {
  const fields = Object.entries(args).flatMap(([name, value]) => fieldsIn(value, name))
  return fields.map(({ name, value }, at) => {
    if (at >= MOST_FIELDS) return { text: '', hidden: name.length + value.length }
    const [shownName, shownValue] = [shownInOneLine(tidy(name), NAME_CHARS), shown(value, room)]
    return {
      text: `${shownName.text}: ${shownValue.text}`,
      hidden: shownName.hidden + shownValue.hidden,
    }
  })
}

interface Field {
  name: string
  value: string
}

function fieldsIn(value: unknown, name: string, depth = 0): Field[] {
  const isPlain = (item: unknown) => typeof item !== 'object' || item === null
  const inner = (item: unknown, innerName: string) => fieldsIn(item, innerName, depth + 1)
  if (isPlain(value)) return field(name, /\braw$/.test(name) ? mailIn(text(value)) : text(value))
  if (depth > DEEPEST) return field(name, JSON.stringify(value))
  if (isRecord(value)) return Object.entries(value).flatMap(([key, item]) => inner(item, `${name}.${key}`))
  const items = list(value)
  if (!items.every(isPlain)) return items.flatMap((item, at) => inner(item, `${name}[${at + 1}]`))
  const words = items.map((item) => text(item))
  return field(name, words.filter(Boolean).join(', '))
}

function field(name: string, value: string): Field[] {
  return value.trim() ? [{ name, value }] : []
}

/** Whole mails are sent as base64, which nobody can read. */
function mailIn(raw: string): string {
  const bytes = Buffer.from(raw, 'base64')
  return /^[\w+/\s-]{40,}={0,2}$/.test(raw.trim()) && isUtf8(bytes) ? String(bytes) : raw
}

/** Without the parts that only say how a field is sent. */
function tidy(name: string): string {
  return name
    .replace(/^(?:arguments|flags|params|json|body|requestBody|resource)\./, '')
    .replace(/\.(?:flags|params|json|requestBody)(?=\.)/g, '')
}

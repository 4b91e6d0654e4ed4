// The arguments of a call as lines for the user, who decides by them: no text may hide anything, and what there is no room
// for is counted. Whatever is counted keeps the call from being carried out, so there is room for what people do: an event
// with fifty guests has more than a hundred fields.

import { isUtf8 } from 'node:buffer'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { isRecord, list, text } from '../../../shared/untrusted.ts'

const VALUE_CHARS = 600
const NAME_CHARS = 80
const MOST_FIELDS = 300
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
  const { text, unseen } = inSight(words)
  return cut({ text: inOneLine(text), unseen }, room)
}

function cut({ text, unseen }: InSight, room: number): Shown {
  const rest = Math.max(0, text.length - room)
  return { text: rest > 0 ? `${excerpt(text, 0, room)}…` : text, hidden: rest + unseen }
}

/** Letters that no screen draws, but that programs read. */
const TAG_LETTERS = /[\u{e0020}-\u{e007e}]/gu
/** Marks without a shape, some of which turn round what follows them. The two that are left out belong to emoji. */
const SHAPELESS = /[[\p{Default_Ignorable_Code_Point}\p{Control}\u{fff9}-\u{fffb}]--[\n\t\u{fe0e}\u{fe0f}]]/gv

/** One or two join letters or emoji; a row of them is a text of its own, which only programs read. */
const HIDDEN_TEXT = /\p{Default_Ignorable_Code_Point}{4,}/gu

interface InSight {
  text: string
  /** How many characters can't be shown, though they say something. */
  unseen: number
}

function inSight(words: string): InSight {
  const readable = words
    .replace(/\r\n?|[\v\f\x85\u2028\u2029]/g, '\n')
    .replace(TAG_LETTERS, (letter) => String.fromCodePoint(letter.codePointAt(0)! - 0xe0000))
  return {
    text: readable.replace(SHAPELESS, '').trim(),
    unseen: (readable.match(HIDDEN_TEXT) ?? []).join('').length,
  }
}

/** One line for each field that has a value. */
export function fieldLines(args: Record<string, unknown>, room?: number): Shown[] {
  const fields = Object.entries(args).flatMap(([name, value]) => fieldsIn(value, name))
  return fields.map(({ name, value, isEncoded }, at) => {
    if (at >= MOST_FIELDS) return { text: '', hidden: name.length + value.length }
    const [shownName, shownValue] = [shownInOneLine(tidy(name), NAME_CHARS), shown(value, room)]
    return {
      text: `${shownName.text}: ${shownValue.text}`,
      hidden: shownName.hidden + shownValue.hidden + (isEncoded ? value.length : 0),
    }
  })
}

interface Field {
  name: string
  value: string
  /** Nobody can read what it says. */
  isEncoded?: boolean
}

function fieldsIn(value: unknown, name: string, depth = 0): Field[] {
  const isPlain = (item: unknown) => typeof item !== 'object' || item === null
  const inner = (item: unknown, innerName: string) => fieldsIn(item, innerName, depth + 1)
  if (value === undefined) return []
  if (isPlain(value)) return [/\braw$/.test(name) ? mailIn(name, text(value)) : field(name, text(value))]
  if (depth > DEEPEST) return [field(name, JSON.stringify(value))]
  if (isRecord(value)) return Object.entries(value).flatMap(([key, item]) => inner(item, `${name}.${key}`))
  const items = list(value)
  if (!items.every(isPlain)) return items.flatMap((item, at) => inner(item, `${name}[${at + 1}]`))
  const words = items.map((item) => text(item))
  return [field(name, words.filter(Boolean).join(', '))]
}

/** An empty one may take away what stood there: the guests of an event, say. */
function field(name: string, value: string): Field {
  return { name, value: value.trim() ? value : '—' }
}

/** Parts of a mail that are encoded once more: an attachment, a text, a name or an address. */
const ENCODED_PART = /^content-transfer-encoding:\s*base64|=\?[^?\s]{1,40}\?b\?/im

/** Whole mails are sent so, which nobody can read. */
export function isBase64(words: string): boolean {
  return /^[\w+/\s-]{40,}={0,2}$/.test(words.trim())
}

function mailIn(name: string, raw: string): Field {
  const isCoded = isBase64(raw)
  const bytes = Buffer.from(raw, 'base64')
  const mail = isCoded && isUtf8(bytes) ? String(bytes) : raw
  return { ...field(name, mail), isEncoded: (isCoded && mail === raw) || ENCODED_PART.test(mail) }
}

/** Without the parts that only say how a field is sent. */
function tidy(name: string): string {
  return name
    .replace(/^(?:arguments|flags|params|json|body|requestBody|resource)\./, '')
    .replace(/\.(?:flags|params|json|requestBody)(?=\.)/g, '')
}

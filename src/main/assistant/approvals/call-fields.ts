// Turns the arguments of a call into lines for the card on which the user approves it. No text may hide anything there,
// so the characters that are not shown are counted, and a call with such characters can't be approved. The limits are
// generous for that reason: an event with fifty guests has more than a hundred fields.

import { isUtf8 } from 'node:buffer'
import { stampOf } from '../../../shared/dates/day-labels.ts'
import { COLON, type InterfaceLanguage } from '../../../shared/interface-language.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { isRecord, list, record, text } from '../../../shared/untrusted.ts'
import { nameOfField } from './field-names.ts'

const VALUE_CHARS = 600
const NAME_CHARS = 80
const MOST_FIELDS = 300
const DEEPEST = 5

/** A text that may have been shortened, and how many of its characters the user can't see. */
export interface Shown {
  text: string
  hidden: number
}

export function shown(words: string, room = VALUE_CHARS): Shown {
  return cut(makeReadable(words), room)
}

export function shownInOneLine(words: string, room: number): Shown {
  const { text, hidden } = makeReadable(words)
  return cut({ text: inOneLine(text), hidden }, room)
}

function cut({ text, hidden }: Readable, room: number): Shown {
  const rest = Math.max(0, text.length - room)
  return { text: rest > 0 ? `${excerpt(text, 0, room)}…` : text, hidden: rest + hidden }
}

/** Unicode "tag" letters: no screen shows them, but a model or a program can read them. */
const TAG_LETTERS = /[\u{e0020}-\u{e007e}]/gu
/**
 * Invisible characters, some of which reverse the direction of the text after them. Line breaks, tabs and the two
 * characters that choose how an emoji looks are allowed.
 */
const SHAPELESS = /[[\p{Default_Ignorable_Code_Point}\p{Control}\u{fff9}-\u{fffb}]--[\n\t\u{fe0e}\u{fe0f}]]/gv

/** One or two invisible characters join letters or emoji. A longer row of them can encode a hidden text. */
const LONG_ROW = /\p{Default_Ignorable_Code_Point}{4}/u
/** So can many short ones that differ. The same ones again and again are common: newsletters fill their first line with them. */
const MOST_APART = 8

interface Readable {
  text: string
  /** The number of invisible characters that may encode a text. */
  hidden: number
}

function makeReadable(words: string): Readable {
  const readable = words
    .replace(/\r\n?|[\v\f\x85\u2028\u2029]/g, '\n')
    .replace(TAG_LETTERS, (letter) => String.fromCodePoint(letter.codePointAt(0)! - 0xe0000))
  const rows = new Set(readable.match(/\p{Default_Ignorable_Code_Point}+/gu))
  const invisible = [...rows].join('').length
  return {
    // The first line keeps its indentation: it may be a piece of a program.
    text: readable
      .replace(SHAPELESS, '')
      .trimEnd()
      .replace(/^\s*\n/, '')
      // Whoever scrolls past an empty screen doesn't look for words below it.
      .replace(/\n(?:[^\S\n]*\n){3,}/g, '\n\n\n'),
    hidden: invisible > MOST_APART || LONG_ROW.test(readable) ? invisible : 0,
  }
}

const ID = /^(?:(?:message|event|file)[-_]?)?u?id$/i

export interface Lines {
  language: InterfaceLanguage
  room?: number
  /** Other lines say what the ids stand for. */
  isExplained?: boolean
}

/** One line for each field that has a value. */
export function fieldLines(
  args: Record<string, unknown>,
  { language, room, isExplained = false }: Lines,
): Shown[] {
  const fields = Object.entries(args).flatMap(([name, value]) => fieldsIn(value, name))
  const shownFields = isExplained ? fields.filter(({ name }) => !ID.test(tidy(name))) : fields
  return shownFields.map(({ name, value, isEncoded }, at) => {
    if (at >= MOST_FIELDS) return { text: '', hidden: name.length + value.length }
    const label = nameOfField(tidy(name), language)
    const [shownName, shownValue] = [shownInOneLine(label, NAME_CHARS), shown(value, room)]
    return {
      text: `${shownName.text}${COLON[language]}${shownValue.text}`,
      hidden: shownName.hidden + shownValue.hidden + (isEncoded ? value.length : 0),
    }
  })
}

interface Field {
  name: string
  value: string
  /** Whether the value is encoded, so that the user can't read it. */
  isEncoded?: boolean
}

function fieldsIn(value: unknown, name: string, depth = 0): Field[] {
  const isPlain = (item: unknown) => typeof item !== 'object' || item === null
  const inner = (item: unknown, innerName: string) => fieldsIn(item, innerName, depth + 1)
  if (value === undefined) return []
  if (isPlain(value)) return [/\braw$/.test(name) ? mailIn(name, text(value)) : field(name, text(value))]
  if (depth > DEEPEST) return [field(name, JSON.stringify(value))]
  if (isRecord(value)) return Object.entries(value).flatMap(([key, item]) => inner(item, `${name}.${key}`))
  // Most guests have nothing but their address.
  const items = list(value).map((one) =>
    Object.keys(record(one)).join() === 'email' ? record(one).email : one,
  )
  if (!items.every(isPlain)) return items.flatMap((item, at) => inner(item, `${name}[${at + 1}]`))
  const words = items.map((item) => text(item))
  return [field(name, words.filter(Boolean).join(', '))]
}

/** A moment in any time zone. */
const MOMENT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2}(?:\.\d{1,9})?)?(?:Z|[+-]\d{2}:?\d{2})$/

/** An empty value is shown too, since it may delete something, such as the guests of an event. */
function field(name: string, value: string): Field {
  // The user compares it with the time that stands above, and knows only their own time zone.
  if (MOMENT.test(value) && Date.parse(value)) return { name, value: stampOf(Date.parse(value)) }
  return { name, value: value.trim() ? value.replace(HOST, resolved) : '—' }
}

/** The part of a mail address behind its "@". */
const HOST = /(?<=@)(?:[\p{L}\p{M}\p{N}-]{1,63}\.){1,9}\p{L}[\p{L}\p{M}\p{N}-]{1,62}/gu

/** As the mail finds it: a capital "I" looks like a small "l", and other alphabets have letters that look like "a". */
const resolved = (host: string) => URL.parse(`https://${host}`)?.hostname ?? host

/** Parts inside a mail that are encoded again, such as an attachment, a text, a name or an address. */
const ENCODED_PART = /^content-transfer-encoding:\s*base64|=\?[^?\s]{1,40}\?b\?/im

/** Google takes whole mails in base64, which the user can't read. */
function mailIn(name: string, raw: string): Field {
  const isCoded = /^[\w+/\s-]{40,}={0,2}$/.test(raw.trim())
  const bytes = Buffer.from(raw, 'base64')
  const mail = isCoded && isUtf8(bytes) ? String(bytes) : raw
  return { ...field(name, mail), isEncoded: (isCoded && mail === raw) || ENCODED_PART.test(mail) }
}

/** Removes the parts of a field's name that mean nothing to the user, such as "flags." */
function tidy(name: string): string {
  return name
    .replace(/^(?:arguments|flags|params|json|body|requestBody|resource)\./, '')
    .replace(/\.(?:flags|params|json|requestBody)(?=\.)|\.dateTime$/g, '')
}

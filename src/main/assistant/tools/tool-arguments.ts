import { errMsg } from '../../../shared/text.ts'
import { isRecord, number, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import type { Args, Tool } from './tool.ts'

type ParsedArgs = { ok: true; args: Args } | { ok: false; error: string }

/** How servers and models write that there are none. */
const NO_ARGS = ['', '""', 'null', '[]']

/**
 * The arguments of a call, which come as an object or as its text, and then in every state: with words around it, encoded
 * twice, with line breaks in its texts. One that was cut off is none: nothing runs with half of its arguments.
 */
export function parseToolArgs(sent: unknown): ParsedArgs {
  const text = typeof sent === 'string' ? sent.trim() : JSON.stringify(sent ?? null)
  if (NO_ARGS.includes(text)) return { ok: true, args: {} }
  const embedded = text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)
  for (const candidate of [text, embedded, mended(text), mended(embedded)]) {
    const args = objectIn(candidate)
    if (args) return { ok: true, args }
  }
  return { ok: false, error: whyUnreadable(text) }
}

function objectIn(json: string): Args | null {
  const value = parsedJson(json)
  const object = typeof value === 'string' ? parsedJson(value) : value
  return isRecord(object) ? object : null
}

/** A whole text in quotes, or a comma that nothing follows. */
const TEXT_OR_LAST_COMMA = /"(?:[^"\\]+|\\[\s\S])*"?|,(?=\s*[}\]])/g

function mended(json: string): string {
  return json.replace(TEXT_OR_LAST_COMMA, (part) => (part === ',' ? '' : withoutRawBreaks(part)))
}

function withoutRawBreaks(quoted: string): string {
  return quoted.replaceAll('\r', '').replace(/[\x00-\x1f]/g, (mark) => JSON.stringify(mark).slice(1, -1))
}

function whyUnreadable(text: string): string {
  try {
    JSON.parse(text)
    return 'not valid JSON'
  } catch (error) {
    return errMsg(error)
  }
}

/** What some models send as its text among the arguments. */
const SENT_AS_TEXT = ['object', 'array', 'boolean']

/** The arguments as the tool declares them. */
export function asDeclared(args: Args, { parameters }: Tool): Args {
  const declared = record(parameters.properties)
  const read = (name: string, value: unknown) => {
    if (typeof value !== 'string' || !SENT_AS_TEXT.includes(trimmed(record(declared[name]).type)))
      return value
    return parsedJson(value) ?? value
  }
  return Object.fromEntries(Object.entries(args).map(([name, value]) => [name, read(name, value)]))
}

/** How many of something the model wants, from 1 to `most`; `usual` when it doesn't say. */
export function howMany(wanted: unknown, usual: number, most: number): number {
  return Math.min(Math.max(Math.round(number(wanted)) || usual, 1), most)
}

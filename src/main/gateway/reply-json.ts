// The JSON that a language model writes, which comes in every state: with words around it, encoded twice, with line breaks
// in its texts.

import { errMsg } from '../../shared/text.ts'
import { isRecord, parsedJson } from '../../shared/untrusted.ts'

/** The object in a model's words, whatever stands around it. Null when there is none, or only the beginning of one. */
export function objectIn(words: string): Record<string, unknown> | null {
  const text = words.trim()
  const embedded = text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)
  return asObject(text) ?? asObject(embedded) ?? asObject(mended(text)) ?? asObject(mended(embedded))
}

function asObject(json: string): Record<string, unknown> | null {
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

type ParsedArgs = { ok: true; args: Record<string, unknown> } | { ok: false; error: string }

/** How servers and models write that there are none. */
const NO_ARGS = ['', '""', 'null', '[]']

/** The arguments of a call, which come as an object or as its text. Nothing runs with half of its arguments. */
export function parseToolArgs(sent: unknown): ParsedArgs {
  const text = typeof sent === 'string' ? sent.trim() : JSON.stringify(sent ?? null)
  if (NO_ARGS.includes(text)) return { ok: true, args: {} }
  const args = objectIn(text)
  return args ? { ok: true, args } : { ok: false, error: whyUnreadable(text) }
}

function whyUnreadable(text: string): string {
  try {
    JSON.parse(text)
    return 'not valid JSON'
  } catch (error) {
    return errMsg(error)
  }
}

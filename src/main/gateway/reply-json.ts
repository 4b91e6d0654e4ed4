// Reads the JSON that a language model writes. It may have words around it, be encoded twice, or contain line breaks in
// its texts.

import { errMsg } from '../../shared/text.ts'
import { isRecord, parsedJson, record } from '../../shared/untrusted.ts'

/**
 * Returns the JSON object in a model's text, whatever stands around it; null when there is none or only its beginning.
 */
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

/** Matches a whole text in quotes, or a comma that has nothing after it. */
const TEXT_OR_LAST_COMMA = /"(?:[^"\\]+|\\[\s\S])*"?|,(?=\s*[}\]])/g

function mended(json: string): string {
  return json.replace(TEXT_OR_LAST_COMMA, (part) => (part === ',' ? '' : withoutRawBreaks(part)))
}

function withoutRawBreaks(quoted: string): string {
  return quoted.replaceAll('\r', '').replace(/[\x00-\x1f]/g, (mark) => JSON.stringify(mark).slice(1, -1))
}

const FENCE = '```'

/**
 * Gives the last block of code in a reply this label if it has none, or "json", and all its `items` are such as belong into a block with
 * that label. Models often forget the label, and the user would then see a block that isn't for them.
 */
export function withLabel(
  reply: string,
  label: string,
  belongs: (item: Record<string, unknown>) => boolean,
): string {
  const parts = reply.split(FENCE)
  const at = parts.length - (parts.length % 2 === 0 ? 1 : 2)
  const [, json] = /^(?:json)?\s*(\{[\s\S]*)$/i.exec(parts[at] ?? '') ?? []
  const { items, ...others } = (json && objectIn(json)) || {}
  if (!Array.isArray(items) || !items.every((item) => belongs(record(item)))) return reply
  // With nothing to note, many models write an empty block.
  if (items.length === 0 && Object.keys(others).length > 0) return reply
  return parts.with(at, `${label}\n${json}`).join(FENCE)
}

type ParsedArgs = { ok: true; args: Record<string, unknown> } | { ok: false; error: string }

/** The ways in which servers and models write that a call has no arguments. */
const NO_ARGS = ['', '""', 'null', '[]']

/**
 * Reads the arguments of a tool call, which come as an object or as JSON text. Incomplete arguments are an error, so
 * that no tool runs with half of them.
 */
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

// Gets out of a mail what its sender has written, without the earlier mails that are quoted below.

import { clip, inOneLine } from '../../../shared/text.ts'
import { list, record, text } from '../../../shared/untrusted.ts'
import { htmlToText } from '../../documents/formats/html-text.ts'

const MOST_CHARS = 600
/** What comes later in a mail isn't read. Advertisements can be megabytes long. */
const MOST_READ = 40_000
const MOST_ENCODED = 2_000_000

/** Lines after which the earlier mails begin. */
const QUOTE_BEGINS = [
  /^On .{6,120} wrote:$/i,
  /^在.{4,80}写道\s?[:：]$/,
  /^.{0,40}于.{4,60}写道\s?[:：]$/,
  /^-{2,20}\s?(?:Original Message|Forwarded message|原始邮件|转发的邮件)\s?-{2,20}$/i,
  /^(?:From:|发件人\s?[:：])\s?\S/i,
  /^_{8}/,
]

/** Elements that the browser doesn't show, by how they begin and end. */
const HIDDEN = [
  ['<style', '</style'],
  ['<script', '</script'],
  ['<!--', '-->'],
] as const

/** Returns what a mail says, in one line. The mail is as Gmail's interface describes it. */
export function wordsOfMail({ payload, snippet }: Record<string, unknown>): string {
  const plain = ownWords(bodyOf(payload, 'text/plain'))
  return plain || ownWords(textOfHtml(bodyOf(payload, 'text/html'))) || ownWords(text(snippet))
}

/** Returns the first body of this type. Parts of a mail can have parts themselves. */
function bodyOf(payload: unknown, type: string, depth = 0): string {
  const { mimeType, body, parts } = record(payload)
  const { data } = record(body)
  if (text(mimeType).startsWith(type) && typeof data === 'string' && data) {
    return Buffer.from(data.slice(0, MOST_ENCODED), 'base64url').toString('utf8')
  }
  if (depth > 20) return ''
  for (const part of list(parts)) {
    const found = bodyOf(part, type, depth + 1)
    if (found) return found
  }
  return ''
}

function ownWords(written: string): string {
  const lines = written
    .slice(0, MOST_READ)
    .split(/\r?\n/)
    .map((line) => line.trim())
  // Many programs break the line above a quoted mail in two.
  const end = lines.findIndex((line, at) =>
    [line, `${line} ${lines[at + 1]}`].some((one) => QUOTE_BEGINS.some((begins) => begins.test(one))),
  )
  const own = lines.slice(0, end < 0 ? undefined : end).filter((line) => !line.startsWith('>'))
  return clip(inOneLine(own.join(' ')), MOST_CHARS)
}

function textOfHtml(html: string): string {
  // The head may be longer than all that is read.
  const body = html.slice(Math.max(0, html.search(/<body\b/i)))
  let shown = body.slice(0, MOST_READ)
  const quoteAt = shown.search(/<blockquote\b/i)
  if (quoteAt >= 0) shown = shown.slice(0, quoteAt)
  for (const [begin, end] of HIDDEN) {
    const letters = shown.toLowerCase()
    const last = letters.lastIndexOf(begin)
    if (last >= 0 && !letters.includes(end, last)) shown = shown.slice(0, last)
  }
  return htmlToText(shown)
}

// Finds the readable text in scripts. Web pages that are drawn by scripts have their text there, between class names,
// web addresses and code.

import { inOneLine } from '../../../shared/text.ts'
import { decodeHtmlEntities } from './html-text.ts'

/** Whether a script is a library or was written by a build tool. The texts in it don't belong to the document. */
export function looksMinified(source: string): boolean {
  const start = source.slice(0, 600)
  if (start.includes('@license') || start.includes('Copyright (c)')) return true
  if (/^\s*(?:\/\*!|!function|\(function\()/.test(start)) return true
  const lines = source.split('\n', 50)
  return lines.reduce((sum, line) => sum + line.length, 0) / lines.length > 400
}

/**
 * Returns the prose in a script, each piece on its own line: first the texts between tags, then the string literals.
 */
export function proseFromSource(source: string): string {
  const code = withoutComments(source)
  const prose = new Set<string>()
  for (const candidate of [...elementTexts(code), ...stringLiterals(code)]) {
    const text = inOneLine(decodeHtmlEntities(candidate))
    if (isProse(text)) prose.add(text)
  }
  return [...prose].join('\n')
}

function withoutComments(source: string): string {
  let code = ''
  let from = 0
  // The "/*" in "image/*" doesn't begin a comment.
  const opening = /(?<!\w)\/\*/g
  for (let found = opening.exec(source); found; found = opening.exec(source)) {
    const end = source.indexOf('*/', found.index + 2)
    if (end < 0) break
    code += `${source.slice(from, found.index)} `
    from = end + 2
    opening.lastIndex = from
  }
  return (code + source.slice(from)).replace(/(?<![:'"`\\])\/\/.*/g, '')
}

function elementTexts(code: string): string[] {
  return [...code.matchAll(/(?<=[\w'"`/]>)[^<>{}]+(?=[<{])/g)]
    .map(([text]) => text.trim())
    .filter((text) => text.length >= 3 && /^\p{L}/u.test(text))
}

/** Shorter string literals are ignored. */
const LITERAL_CHARS = 12

/**
 * Returns the string literals of a script. What looks like an opening quote may be an apostrophe without a matching
 * end. `noEndBefore` then keeps the same text from being searched again for each later quote.
 */
function stringLiterals(code: string): string[] {
  const literals: string[] = []
  const noEndBefore: Record<string, number> = { "'": 0, '"': 0, '`': 0 }
  const opening = /['"`]/g
  for (let found = opening.exec(code); found; found = opening.exec(code)) {
    const quote = found[0]
    if (found.index < noEndBefore[quote]!) continue
    const { end, length, isClosed } = literalFrom(code, found.index + 1, quote)
    if (!isClosed) noEndBefore[quote] = end
    else {
      if (length >= LITERAL_CHARS) literals.push(readLiteral(code.slice(found.index + 1, end)))
      opening.lastIndex = end + 1
    }
  }
  return literals
}

function literalFrom(code: string, start: number, quote: string) {
  let end = start
  let length = 0
  for (; end < code.length; end++, length++) {
    const character = code[end]
    if (character === quote) return { end, length, isClosed: true }
    if (character === '\n' && quote !== '`') break
    if (character === '\\') end++
  }
  return { end, length, isClosed: false }
}

function readLiteral(written: string): string {
  return written.replace(/\\n/g, ' ').replace(/\\(['"`])/g, '$1')
}

/** Patterns that occur in code, lists of class names and style sheets, but not in sentences. */
const CODE = [
  /https?:\/\//,
  /^[\w./-]+\.(?:js|jsx|css|png|svg|woff2?)$/,
  /[{}<>;]|=>|&&|\|\||[=!]=|%[sd]|\btypeof\b|\(\.\.\.\)/,
  /(?:\b(?:var|clamp|rgba?|hsla?|calc|translate[XYZ]?|scale|rotate|repeat|url)|gradient)\(/i,
  /^[\d,:?.]|=$|\baria-|--[a-z]/i,
  /, ?(?:monospace|sans-serif|serif|system-ui)\b/i,
  /^(?:inline-block|space-between|tabular-nums|currentColor|nowrap|uppercase|lowercase|capitalize|monospace|sans-serif)$/i,
]
const CSS_LENGTH = /(?<![\w.])\d+(?:\.\d+)?(?:(?:px|em|rem|vw|vh|ms|fr)\b|%)/g
const CODE_LIKE = /[-:/[\]#]/
const HAN = /\p{Script=Han}/u

function isProse(text: string): boolean {
  if (text.length < 3 || !/\p{L}{2}/u.test(text)) return false
  if (CODE.some((pattern) => pattern.test(text))) return false
  if ((text.match(CSS_LENGTH)?.length ?? 0) >= 2) return false
  if ((text.match(/\p{L}/gu)?.length ?? 0) < text.length * 0.6) return false
  const words = text.split(' ')
  if (words.length === 1) return HAN.test(text) || text.length >= 12
  const codeLike = words.filter((word) => CODE_LIKE.test(word) && !HAN.test(word))
  return codeLike.length <= words.length * 0.4
}

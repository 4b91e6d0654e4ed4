// What the screen of a meeting showed is read by machine, together with toolbars, clocks, tab strips and what the
// recognition took for letters. Here is what a person would call readable, and how a finished meeting's text is
// cleaned. The file is a list of captures: a header such as "[05:13] Zoom Meeting" and the lines that were new then.

const CAPTURE = /^\[\d{2,3}:\d{2}\]/

export function hasCapture(document: string): boolean {
  return /\n\[\d{2,3}:\d{2}\]/.test(document)
}

export function normalizeLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** Equal for lines that differ only in bullets, punctuation, spaces or case. */
export function lineKey(text: string): string {
  return text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}

// A word as people write it, with a bullet before it or a mark after it: "delivery", "It's", "GitHub", "ASAP".
const WORD = /^[•–—*·-]*(?:[A-Z]?[a-z]{2,}(?:['’][a-z]+)?|(?:[A-Z][a-z]+)+|[A-Z]{2,6})[.,:;!?)]?$/

export function isReadableScreenLine(text: string): boolean {
  const line = normalizeLine(text)
  if (line.length < 2) return false
  if (CAPTURE.test(line)) return true
  if (isTabStrip(line)) return false

  const compact = line.replaceAll(' ', '')
  const digits = count(compact, /\p{N}/gu)
  const characters = digits + count(compact, /\p{L}/gu)
  const cjk = count(compact, /[\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uac00-\ud7af]/g)
  if (characters / compact.length < 0.6) return false
  if (cjk === 0 && digits / characters > 0.5) return false
  if (cjk >= 2) return true

  const parts = line.split(' ')
  const words = parts.filter((part) => WORD.test(part)).length
  return parts.length < 3 ? words === parts.length : words >= 2 && words / parts.length >= 0.4
}

/** The tabs of a browser: titles between bars, or each with the cross that closes it. */
function isTabStrip(line: string): boolean {
  return count(line, / \| /g) >= 2 || count(line, /(?:^| )x(?: |$)/gi) >= 2
}

function count(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0
}

/** Keeps the readable lines, and the headers of those captures that still have one. */
export function cleanScreenText(document: string): string {
  const lines = document.split('\n')
  const firstCapture = lines.findIndex((line) => CAPTURE.test(line))
  const kept = firstCapture < 0 ? lines : lines.slice(0, firstCapture)
  let header: string | null = null
  let last = ''
  for (const line of firstCapture < 0 ? [] : lines.slice(firstCapture)) {
    if (CAPTURE.test(line)) {
      header = line
      continue
    }
    const text = line.trim()
    if (text === last || !isReadableScreenLine(text)) continue
    if (header !== null) kept.push('', header)
    kept.push(text)
    header = null
    last = text
  }
  return `${kept
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trimEnd()}\n`
}

const MIN_CAPTURES = 6

/** Takes out the lines that stand in more than a third of all captures: a slide's frame, a window's labels. */
export function dropFrequentLines(document: string): string {
  const blocks = document.split(/\n(?=\[\d{2,3}:\d{2}\])/)
  const captures = blocks.filter((block) => CAPTURE.test(block)).map((block) => block.split('\n'))
  if (captures.length < MIN_CAPTURES) return document

  const seen = new Map<string, number>()
  for (const [, ...lines] of captures)
    for (const key of new Set(lines.map(lineKey))) seen.set(key, (seen.get(key) ?? 0) + 1)
  const isRare = (line: string) => !lineKey(line) || seen.get(lineKey(line))! <= captures.length / 3

  const cleaned = captures
    .map(([header, ...lines]) => [header!, ...lines.filter(isRare)])
    .filter(([, ...lines]) => lines.some((line) => line.trim()))
  const preamble = blocks.filter((block) => !CAPTURE.test(block))
  return [...preamble, ...cleaned.map((lines) => lines.join('\n'))].join('\n')
}

// Each point of a summary ends with an anchor, which says where the point comes from: "[@12:03]" is a moment of the transcript,
// and "[@notes]" means that only the user's own notes say it. "[@internal]" stands behind a moment at which only colleagues were
// there. Other people don't get the points with one of these two marks. In the files of Knowledge, which other programs show, too,
// these marks are comments.

const ANCHOR = /(?<!\s)\s*(?:<!--)?\[@(\d{1,2}:\d{2}(?::\d{2})?|notes|internal)\](?:-->)?/g

export const NOTED = '[@notes]'
export const INTERNAL = '[@internal]'

/** Earlier versions gave the assistant these words in place of the mark, and it may have copied them into a summary. */
const NOTED_IN_WORDS = "(only in the user's own notes)"

/** The mark that keeps a text from other people, or undefined. */
export function privateMark(text: string): string | undefined {
  return (
    [INTERNAL, NOTED].find((mark) => text.includes(mark)) ??
    (text.includes(NOTED_IN_WORDS) ? NOTED : undefined)
  )
}

/** Matches a line that begins an item, a heading, a quote or a row of a table. */
export const POINT_START = /^\s*(?:(?:[-*+]|\d{1,9}[.)]|#{1,6})\s|[>|•])/

/** Splits a text at its points. A point can have several lines, and its mark is at the end of the last one. */
export function pointsOf(markdown: string): string[] {
  const points: string[][] = []
  let isOpen = false
  for (const line of markdown.split('\n')) {
    if (isOpen && line.trim() && !POINT_START.test(line)) points.at(-1)!.push(line)
    else points.push([line])
    isOpen = line.trim() !== '' && !/^\s*(?:#{1,6}\s|\|)/.test(line)
  }
  return points.map((lines) => lines.join('\n'))
}

/** The text for a file, with the marks as comments. */
export function marksAsComments(markdown: string): string {
  return markdown.replace(/(?<!<!--)\[@(?:notes|internal)\]/g, '<!--$&-->')
}

/** The text of a file, with the marks as everywhere else. */
export function marksFromComments(markdown: string): string {
  return markdown.replace(/<!--(\[@(?:notes|internal)\])-->/g, '$1')
}

export function hasAnchor(text: string): boolean {
  return stripAnchors(text) !== text
}

/** The anchors of a text, as they are written. */
export function anchorsOf(markdown: string): string[] {
  return (markdown.match(ANCHOR) ?? []).map((anchor) => anchor.trim())
}

/** The text without anchors and without the white space before them. */
export function stripAnchors(markdown: string): string {
  return markdown.replace(ANCHOR, '')
}

/** The moments in a text, such as "12:03". */
export function momentsIn(markdown: string): string[] {
  return [...markdown.matchAll(ANCHOR)].flatMap(([, moment]) => (/^\d/.test(moment!) ? moment! : []))
}

/**
 * Removes the moments of the transcript from a text that is copied to a place where they lead nowhere. The marks that keep a point
 * from other people stay: without them, the copy could be sent to others.
 */
export function stripMoments(markdown: string): string {
  return markdown.replace(ANCHOR, (anchor, moment) => (/^\d/.test(moment) ? '' : anchor))
}

/** What to add to a text that is cut off at a position: the mark that keeps that line from other people, if it has one. */
export function noteMarkAfter(text: string, end: number): string {
  const lineEnd = text.indexOf('\n', end)
  // The mark itself may be cut in two.
  const rest = text.slice(Math.max(0, end - INTERNAL.length + 1), lineEnd < 0 ? undefined : lineEnd)
  const mark = privateMark(rest)
  return mark ? ` ${mark}` : ''
}

const KEY_POINTS =
  /^(?:key discussion points|key points|关键讨论点|主要讨论点|讨论要点|关键讨论要点|讨论重点|重点讨论|要点)\s*[:：]?$/i
const RECAP_HEADING = /^##\s*(?:快速回顾|quick recap|recap|概要|会议概要)$/i

/** The summary in the order in which people read it: first the recap, then the key points, then everything else. */
export function keyPointsFirst(markdown: string): string {
  const lines = withoutRecapHeading(markdown.split('\n'))
  const [preamble, ...sections] = splitAtHeadings(lines)
  const keyPoints = sections.find(([heading]) => isKeyPointsHeading(heading!))
  if (!keyPoints || keyPoints === sections[0]) return lines.join('\n')

  const ordered = preamble!.some(hasText) ? [...preamble!] : []
  for (const section of [keyPoints, ...sections.filter((other) => other !== keyPoints)]) {
    if (ordered.length > 0 && hasText(ordered.at(-1)!)) ordered.push('')
    ordered.push(...section.slice(0, section.findLastIndex(hasText) + 1))
  }
  return ordered.join('\n')
}

/** The summary for readers who don't have the transcript, and so can't use the anchors. */
export function plainSummary(summary: string): string {
  return keyPointsFirst(stripAnchors(summary))
}

/** Removes the heading of the recap. It isn't needed, since the recap always comes first. */
function withoutRecapHeading(lines: string[]): string[] {
  const first = lines.findIndex(hasText)
  return first >= 0 && isHeading(lines[first]!) && RECAP_HEADING.test(lines[first]!.trim())
    ? lines.toSpliced(first, 1)
    : lines
}

/** The lines before the first heading, and then the lines of each section with its heading. */
function splitAtHeadings(lines: string[]): string[][] {
  const pieces: string[][] = [[]]
  for (const line of lines) {
    if (isHeading(line)) pieces.push([line])
    else pieces.at(-1)!.push(line)
  }
  return pieces
}

const isHeading = (line: string) => /^##\s/.test(line)
const hasText = (line: string) => line.trim() !== ''

/**
 * Whether the key points stand below this heading. In a summary in two languages it has both: "## 主な議論点 / Key Discussion
 * Points".
 */
function isKeyPointsHeading(heading: string): boolean {
  return heading
    .slice(2)
    .split(' / ')
    .some((half) => KEY_POINTS.test(half.trim()))
}

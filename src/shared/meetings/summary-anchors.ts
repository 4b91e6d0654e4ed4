// Each point of a summary ends with the moment of the transcript that it came from, as in "[@12:03]", or with "[@notes]" when
// only the user's own notes say it.

const ANCHOR = /(?<!\s)\s*\[@(\d{1,2}:\d{2}(?::\d{2})?|notes)\]/g

export const NOTED = '[@notes]'

export function hasAnchor(text: string): boolean {
  return stripAnchors(text) !== text
}

/** The anchors alone, each as it is written. */
export function anchorsOf(markdown: string): string[] {
  return (markdown.match(ANCHOR) ?? []).map((anchor) => anchor.trim())
}

/** The text without its anchors and without the white space before them. */
export function stripAnchors(markdown: string): string {
  return markdown.replace(ANCHOR, '')
}

/** For readers who know nothing of anchors: "Beta locked [@12:03]" becomes "Beta locked (12:03)". */
export function anchorsToPlain(markdown: string): string {
  return markdown.replace(ANCHOR, (_, moment) =>
    moment === 'notes' ? " (only in the user's own notes)" : ` (${moment})`,
  )
}

/** The seconds of a time such as "12:03" or "1:02:10"; NaN when it is none. */
export function anchorSeconds(time: string): number {
  return time.split(':').reduce((seconds, part) => seconds * 60 + Number.parseInt(part, 10), 0)
}

const KEY_POINTS =
  /^(?:key discussion points|key points|关键讨论点|主要讨论点|讨论要点|关键讨论要点|讨论重点|重点讨论|要点)\s*[:：]?$/i
const RECAP_HEADING = /^##\s*(?:快速回顾|quick recap|recap|概要|会议概要)$/i

/** The summary as it is read: first the recap, then what was discussed, then everything else. */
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

/** The summary for readers who have no transcript to look anything up in. */
export function plainSummary(summary: string): string {
  return keyPointsFirst(stripAnchors(summary))
}

/** The recap leads the summary by its place; a heading of its own would only push it down. */
function withoutRecapHeading(lines: string[]): string[] {
  const first = lines.findIndex(hasText)
  return first >= 0 && isHeading(lines[first]!) && RECAP_HEADING.test(lines[first]!.trim())
    ? lines.toSpliced(first, 1)
    : lines
}

/** What stands before the first heading, then one piece for each heading with all that is under it. */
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

/** Minutes in two languages have headings in both: "## 主な議論点 / Key Discussion Points". */
function isKeyPointsHeading(heading: string): boolean {
  return heading
    .slice(2)
    .split(' / ')
    .some((half) => KEY_POINTS.test(half.trim()))
}

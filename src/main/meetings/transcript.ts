import { join } from 'node:path'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'

export function transcriptPath(folder: string): string {
  return join(folder, 'transcript.md')
}

/**
 * A transcript is a list of utterances: a header such as "## mic  _(00:02 – 00:09)_" and the text under it. What
 * stands above the first header is the file's own heading.
 */
export function parseTranscript(md: string): TranscriptSegment[] {
  const segments: TranscriptSegment[] = []
  let lines: string[] = []
  for (const line of md.split('\n')) {
    const header = parseHeader(line)
    if (!header) {
      lines.push(line)
      continue
    }
    endUtterance(segments, lines)
    segments.push(header)
    lines = []
  }
  endUtterance(segments, lines)
  return segments
}

/** Gives the open utterance its text; one without a word was nothing but a noise. */
function endUtterance(segments: TranscriptSegment[], lines: string[]): void {
  const open = segments.at(-1)
  if (!open) return
  open.text = lines.join('\n').trim()
  if (!open.text) segments.pop()
}

/** Who spoke and when, of the line above an utterance; null for any other line. */
export function parseHeader(line: string): TranscriptSegment | null {
  if (!/^##\s/.test(line)) return null
  const header = line.slice(2).trim()
  if (!header) return null
  const timeAt = header.endsWith(')_') ? header.indexOf('_(', 1) : -1
  if (timeAt < 0) return { channel: header, text: '' }
  const time = header.slice(timeAt + 2, -2).trim()
  return { channel: header.slice(0, timeAt).trim(), time, text: '' }
}

import { join } from 'node:path'
import type { TranscriptSegment } from '../../shared/contract/meetings.ts'

export function transcriptPath(folder: string): string {
  return join(folder, 'transcript.md')
}

/**
 * Reads a transcript: a list of utterances, each with a header such as "## mic  _(00:02 – 00:09)_" and the text below
 * it. Anything above the first header is the heading of the file.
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

/** Adds the text to the last utterance. Without a text it was only a noise, and is removed. */
function endUtterance(segments: TranscriptSegment[], lines: string[]): void {
  const open = segments.at(-1)
  if (!open) return
  open.text = lines.join('\n').trim()
  if (!open.text) segments.pop()
}

/** Reads who spoke and when from the header of an utterance. Returns null for any other line. */
export function parseHeader(line: string): TranscriptSegment | null {
  if (!/^##\s/.test(line)) return null
  const header = line.slice(2).trim()
  if (!header) return null
  const timeAt = header.endsWith(')_') ? header.indexOf('_(', 1) : -1
  if (timeAt < 0) return { channel: header, text: '' }
  const time = header.slice(timeAt + 2, -2).trim()
  return { channel: header.slice(0, timeAt).trim(), time, text: '' }
}

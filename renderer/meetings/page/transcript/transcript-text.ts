import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { transcriptMarkdown } from '../../../../src/shared/meetings/transcript-markdown.ts'
import { asSearched } from '../../../../src/shared/words/searchable.ts'

/** Returns the whole transcript with the current names of the speakers. The raw transcript still has their first names. */
export function wholeTranscript({
  segments,
  transcriptRaw,
}: Pick<MeetingRecord, 'segments' | 'transcriptRaw'>): string {
  return segments.length > 0 ? transcriptMarkdown(segments) : transcriptRaw
}

export interface TextPart {
  text: string
  isMarked: boolean
}

/** Splits a text at each place where `needle` was found, which must be as `asSearched` returns it. */
export function highlightText(text: string, needle: string): TextPart[] {
  if (!needle) return [{ text, isMarked: false }]
  const searched = asSearched(text)
  const parts: TextPart[] = []
  let end = 0
  for (let at = searched.indexOf(needle); at >= 0; at = searched.indexOf(needle, end)) {
    if (at > end) parts.push({ text: text.slice(end, at), isMarked: false })
    end = at + needle.length
    parts.push({ text: text.slice(at, end), isMarked: true })
  }
  if (end < text.length) parts.push({ text: text.slice(end), isMarked: false })
  return parts
}

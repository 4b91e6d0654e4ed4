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

/** Splits a text at each place where one of the words was found, which must be as `asSearched` returns them, and not empty. */
export function highlightText(text: string, words: string[]): TextPart[] {
  const searched = asSearched(text)
  const hits: { from: number; to: number }[] = []
  for (const word of words) {
    for (let from = searched.indexOf(word); from >= 0; from = searched.indexOf(word, hits.at(-1)!.to)) {
      hits.push({ from, to: from + word.length })
    }
  }
  const parts: TextPart[] = []
  let end = 0
  for (const { from, to } of hits.sort((one, other) => one.from - other.from)) {
    if (from < end) continue
    if (from > end) parts.push({ text: text.slice(end, from), isMarked: false })
    parts.push({ text: text.slice(from, to), isMarked: true })
    end = to
  }
  if (end < text.length) parts.push({ text: text.slice(end), isMarked: false })
  return parts
}

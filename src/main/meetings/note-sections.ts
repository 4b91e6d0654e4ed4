// Adds and replaces sections in the notes of a meeting. Each section begins with a heading of the second level ("## …")
// and ends at the next one.

import { changeOutsideCode } from '../../shared/knowledge/prose.ts'
import { joinNoteImages, splitNoteImages } from '../../shared/meetings/note-images.ts'
import { lowerCase } from '../../shared/text.ts'

export function noteSection(heading: string, text: string): string {
  return `## ${heading}\n\n${withHeadingsFrom(3, text)}`
}

const HEADING = /^#{1,6}(?= )/gm

/** Moves all headings of a text up or down so that the highest one has this level. */
export function withHeadingsFrom(level: number, markdown: string): string {
  const levels = (markdown.match(HEADING) ?? []).map(({ length }) => length)
  const lower = level - Math.min(...levels)
  if (lower === 0) return markdown
  return changeOutsideCode(markdown, (prose) =>
    prose.replace(HEADING, (marks) => '#'.repeat(Math.min(6, marks.length + lower))),
  )
}

/** Adds a section below the text of the notes. Their pictures stay at the end. */
export function withNoteSection(notes: string, section: string): string {
  const { text, images } = splitNoteImages(notes)
  return joinNoteImages([text.trimEnd(), `${section}\n`].filter(Boolean).join('\n\n'), images)
}

/**
 * Replaces the first section that has the heading of this one, and returns the old one, too. Null when there is none. A model writes
 * "decision" for "Decision".
 */
export function withNoteSectionReplaced(
  notes: string,
  section: string,
): { notes: string; before: string } | null {
  const { text, images } = splitNoteImages(notes)
  const lines = text.split('\n')
  const [heading = '', ...written] = section.split('\n')
  const start = lines.findIndex((line) => lowerCase(line.trimEnd()) === lowerCase(heading))
  if (start < 0) return null
  const next = lines.findIndex((line, at) => at > start && line.startsWith('## '))
  const end = next < 0 ? lines.length : next
  const changed = [...lines.slice(0, start + 1), ...written, '', ...lines.slice(end)].join('\n')
  return {
    notes: joinNoteImages(`${changed.trimEnd()}\n`, images),
    before: lines.slice(start, end).join('\n').trim(),
  }
}

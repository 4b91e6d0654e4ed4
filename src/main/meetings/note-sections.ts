// Sections that are put into the notes of a meeting. Each begins with a heading of the second level and ends at the next.

import { changeOutsideCode } from '../../shared/knowledge/prose.ts'
import { joinNoteImages, splitNoteImages } from '../../shared/meetings/note-images.ts'

export function noteSection(heading: string, text: string): string {
  return `## ${heading}\n\n${withHeadingsFrom(3, text)}`
}

const HEADING = /^#{1,6}(?= )/gm

/** Puts all headings of a text so much lower that the highest has this level. */
export function withHeadingsFrom(level: number, markdown: string): string {
  const levels = (markdown.match(HEADING) ?? []).map(({ length }) => length)
  const lower = level - Math.min(...levels)
  if (lower <= 0) return markdown
  return changeOutsideCode(markdown, (prose) =>
    prose.replace(HEADING, (marks) => '#'.repeat(Math.min(6, marks.length + lower))),
  )
}

/** Puts a section under the notes, whose pictures stay at the end. */
export function withNoteSection(notes: string, section: string): string {
  const { text, images } = splitNoteImages(notes)
  return joinNoteImages([text.trimEnd(), `${section}\n`].filter(Boolean).join('\n\n'), images)
}

/** Puts it in the place of the first section with that heading; null when there is none. */
export function withNoteSectionReplaced(notes: string, heading: string, section: string): string | null {
  const { text, images } = splitNoteImages(notes)
  const lines = text.split('\n')
  const start = lines.findIndex((line) => line.trimEnd() === `## ${heading}`)
  if (start < 0) return null
  const next = lines.findIndex((line, at) => at > start && line.startsWith('## '))
  const [before, after] = [lines.slice(0, start), next < 0 ? [] : ['', ...lines.slice(next)]]
  return joinNoteImages(`${[...before, section, ...after].join('\n').trimEnd()}\n`, images)
}

import { joinNoteImages, splitNoteImages } from '../../shared/note-images.ts'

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

// Pictures that are pasted into a meeting's notes are stored as files in the meeting's folder. The notes contain a line for each
// picture. These lines are always at the end, so that an editor can show only the text.

const NAME = 'images/note-[A-Za-z0-9_-]+\\.(?:png|jpg|jpeg|gif|webp)'
const IMAGE = `!\\[[^[\\]]*\\]\\((${NAME})\\)`
const REFERENCE = new RegExp(IMAGE, 'g')
const IMAGE_LINE = new RegExp(`^\\s*${IMAGE}\\s*$`)
const IMAGES_AT_END = new RegExp(`\\n\\n(?:${IMAGE}\\n)+$`)

/** Matches the path of a picture in notes. No other path is read or written for one. */
export const NOTE_IMAGE_REL_RE = /^images\/note-[A-Za-z0-9_-]{1,64}\.(?:png|jpg|jpeg|gif|webp)$/

const MOST_BYTES = 12 * 1024 * 1024

/** Throws an error if a picture is too large for notes. Call this before the picture is read. */
export function checkImageSize(bytes: number): void {
  if (bytes > MOST_BYTES) throw new Error('image too large (12 MB max)')
}

/** The paths of all pictures in the notes, in their order. */
export function noteImageRefs(notes: string): string[] {
  return distinct([...notes.matchAll(REFERENCE)].map(([, path]) => path!))
}

/** The notes for places that show no pictures. A model is told where one was, but people would only wonder. */
export function notesWithoutImages(notes: string, { inPlace = '[image]' } = {}): string {
  return notes.replace(REFERENCE, inPlace)
}

export function noteImageMarkdown(path: string): string {
  return `![image](${path})`
}

/** Splits stored notes into their text and the lines of their pictures. */
export function splitNoteImages(notes: string): { text: string; images: string[] } {
  const images = notes.split('\n').filter(isImageLine)
  if (images.length === 0) return { text: notes, images }
  const rest = notes.replace(IMAGES_AT_END, '').split('\n')
  return {
    text: rest.filter((line) => !isImageLine(line)).join('\n'),
    images: images.map((line) => line.trim()),
  }
}

/** Joins the text and the lines of the pictures in the form in which notes are stored. */
export function joinNoteImages(text: string, images: string[]): string {
  return images.length === 0 ? text : `${text}\n\n${distinct(images).join('\n')}\n`
}

const isImageLine = (line: string) => IMAGE_LINE.test(line)
const distinct = (items: string[]) => [...new Set(items)]

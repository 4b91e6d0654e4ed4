// Photos that were taken during a meeting on the phone become pictures in its notes, as if they had been pasted there.

import { list, parsedJson, record } from '../../shared/untrusted.ts'
import { PHOTO_FILES } from './phone-item.ts'

interface PhonePhoto {
  file: string
  /** Its path in the meeting's folder, in the form that pages may read. */
  rel: string
}

/** The photos in the order of the phone's list, each once. */
export function phonePhotos(listJson: string): PhonePhoto[] {
  const named = new Set(list(parsedJson(listJson)).map((photo) => record(photo).file))
  return [...named].flatMap((file) => {
    const known = PHOTO_FILES.find((name) => name === file)
    return known ? { file: known, rel: `images/note-phone-${/\d+/.exec(known)}.jpg` } : []
  })
}

/** Adds the photos that the notes don't show yet. */
export function notesWithPhotos(notes: string, photos: PhonePhoto[]): string {
  const fresh = photos.filter(({ rel }) => !notes.includes(`(${rel})`))
  if (fresh.length === 0) return notes
  const parts = [notes.trimEnd(), ...fresh.map(({ rel }) => `![image](${rel})`)]
  return `${parts.filter(Boolean).join('\n\n')}\n`
}

// Adds the photos that the user has taken during a meeting on the phone to the notes of the meeting.

import { list, parsedJson, record } from '../../shared/untrusted.ts'
import { PHOTO_FILES } from './phone-item.ts'

interface PhonePhoto {
  file: string
  /** The path in the meeting's folder. Windows may only read pictures with a name like this. */
  rel: string
}

/** Returns the photos in the order of the phone's list, each once. */
export function phonePhotos(listJson: string): PhonePhoto[] {
  const named = new Set(list(parsedJson(listJson)).map((photo) => record(photo).file))
  return [...named].flatMap((file) => {
    const known = PHOTO_FILES.find((name) => name === file)
    return known ? { file: known, rel: `images/note-phone-${/\d+/.exec(known)}.jpg` } : []
  })
}

/** Adds the photos that the notes don't contain yet. */
export function notesWithPhotos(notes: string, photos: PhonePhoto[]): string {
  const unseen = photos.filter(({ rel }) => !notes.includes(`(${rel})`))
  if (unseen.length === 0) return notes
  const parts = [notes.trimEnd(), ...unseen.map(({ rel }) => `![image](${rel})`)]
  return `${parts.filter(Boolean).join('\n\n')}\n`
}

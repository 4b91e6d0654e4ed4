// Adds and removes the pictures in the notes of the running meeting. A picture is a file in the meeting's folder, and the notes
// have a line that refers to it.

import {
  checkImageSize,
  joinNoteImages,
  noteImageMarkdown,
  noteImageRefs,
  splitNoteImages,
} from '../../../src/shared/meetings/note-images.ts'
import { friendlyError, ipcReason } from '../../app/error-text.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { onNotesChange, useNotes } from './notes.ts'

/** At most this many pictures are taken from one paste or drop. */
const MOST_IMAGES = 4
const IMAGE_ERROR_MS = 10_000
const UNDO_MS = 7000

const TEXTS = {
  en: {
    tooMany: `Only the first ${MOST_IMAGES} pictures were added — add the others separately.`,
    tooEarly: 'Pictures can be added as soon as the recording runs.',
    failed: "Couldn't add the picture — try again.",
    wrongKind: "This picture can't be added — PNG, JPEG, GIF and WebP can.",
    tooLarge: 'This picture is too large — 12 MB is the most.',
  },
  zh: {
    tooMany: `只加了前 ${MOST_IMAGES} 张图片——其余的请另外添加。`,
    tooEarly: '录音开始后就可以加图片。',
    failed: '图片没加上——再试一次。',
    wrongKind: '这张图片加不了——可以加 PNG、JPEG、GIF 和 WebP。',
    tooLarge: '这张图片太大了——最大 12 MB。',
  },
}

/** Messages of the core that are not written for users, with what the user reads instead. */
const REFUSALS: Record<string, 'wrongKind' | 'tooLarge'> = {
  'not an image': 'wrongKind',
  'image too large (12 MB max)': 'tooLarge',
}

export async function addNoteImages(files: File[]): Promise<void> {
  const { meetingId } = useNotes.getState()
  if (files.length === 0) return
  const texts = TEXTS[languageNow()]
  if (meetingId === null) return tellImageError(texts.tooEarly)
  const isHere = () => useNotes.getState().meetingId === meetingId
  useNotes.setState({ imageBusy: true, imageError: null })
  try {
    for (const file of files.slice(0, MOST_IMAGES)) {
      checkImageSize(file.size)
      const url = await dataUrl(file)
      const path = await ombrel.recording.saveNoteImage(meetingId, url)
      // The picture is in the folder of the meeting that was open before, so the notes of another one can't show it.
      if (!isHere()) return
      useNotes.setState(({ noteImageUrls }) => ({ noteImageUrls: { ...noteImageUrls, [path]: url } }))
      const { text, images } = splitNoteImages(useNotes.getState().notes)
      onNotesChange(joinNoteImages(text, [...images, noteImageMarkdown(path)]))
    }
    if (files.length > MOST_IMAGES) tellImageError(texts.tooMany)
  } catch (error) {
    console.error('[live] note image failed:', error)
    const refusal = REFUSALS[ipcReason(error)]
    const sentence = refusal ? texts[refusal] : friendlyError(error, texts.failed)
    if (isHere()) tellImageError(sentence)
  }
  if (isHere()) useNotes.setState({ imageBusy: false })
}

function tellImageError(imageError: string): void {
  useNotes.setState({ imageError })
  setTimeout(() => {
    if (useNotes.getState().imageError === imageError) useNotes.setState({ imageError: null })
  }, IMAGE_ERROR_MS)
}

/** Removes a picture from the notes. The file stays in the meeting's folder, so that this can be undone. */
export function removeNoteImage(path: string): void {
  const { text, images } = splitNoteImages(useNotes.getState().notes)
  const others = images.filter((line) => !line.includes(`](${path})`))
  onNotesChange(joinNoteImages(text, others))
  useNotes.setState({ imagesBeforeRemoval: images })
  setTimeout(() => {
    if (useNotes.getState().imagesBeforeRemoval === images) useNotes.setState({ imagesBeforeRemoval: null })
  }, UNDO_MS)
}

/** Undoes the last removal of a picture. */
export function restoreNoteImage(): void {
  const { notes, imagesBeforeRemoval } = useNotes.getState()
  const { text, images } = splitNoteImages(notes)
  onNotesChange(joinNoteImages(text, [...(imagesBeforeRemoval ?? []), ...images]))
  useNotes.setState({ imagesBeforeRemoval: null })
}

/** Loads the pictures that the notes refer to. */
export async function showNoteImages(meetingId: string, notes: string): Promise<void> {
  for (const path of noteImageRefs(notes)) {
    if (useNotes.getState().noteImageUrls[path]) continue
    const url = await ombrel.recording.noteImage(meetingId, path).catch(() => null)
    if (useNotes.getState().meetingId !== meetingId) return
    if (url) useNotes.setState(({ noteImageUrls }) => ({ noteImageUrls: { [path]: url, ...noteImageUrls } }))
  }
}

function dataUrl(file: File): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const reader = new FileReader()
  reader.onload = () => resolve(String(reader.result))
  reader.onerror = () => reject(reader.error)
  reader.readAsDataURL(file)
  return promise
}

// The notes that the user takes during a meeting: what the pad shows, and how it reaches the meeting's folder.

import { create } from 'zustand'
import { joinNoteImages, splitNoteImages } from '../../src/shared/meetings/note-images.ts'
import { joinText } from '../../src/shared/words/merge-texts.ts'
import { notesAtCore, sendNotes, takeNotes } from '../app/recording/notes-at-core.ts'
import { ombrel } from '../ombrel.ts'
import {
  earlyNotes,
  forgetNotes,
  keepNotes,
  meetingsWithUnsavedNotes,
  unsavedNotes,
} from './unsaved-notes.ts'

const SAVE_AFTER_MS = 600
const RETRY_MS = 10_000

interface Notes {
  /** None yet while the recording starts: what is written then goes to the meeting that comes out of it. */
  meetingId: string | null
  /** As they are stored, with the lines of their images at the end. */
  notes: string
  /** Whether the notes that the meeting has already are among them. */
  isLoaded: boolean
  notesSaveError: boolean
  /** The pictures by their paths in the meeting's folder, as data addresses. */
  noteImageUrls: Record<string, string>
  imageBusy: boolean
  /** Why the last picture was not added. */
  imageError: string | null
  /** The lines of the images before one was taken out, for as long as that can be undone. */
  imagesBeforeRemoval: string[] | null
}

const BLANK: Notes = {
  meetingId: null,
  notes: '',
  isLoaded: false,
  notesSaveError: false,
  noteImageUrls: {},
  imageBusy: false,
  imageError: null,
  imagesBeforeRemoval: null,
}

export const useNotes = create<Notes>(() => BLANK)

let waitingSave: ReturnType<typeof setTimeout> | undefined

/** Tries again to save what could not be saved, an earlier page's notes too; answers the function that ends it. */
export function keepSavingNotes(): () => void {
  const retry = () => {
    const { meetingId, notesSaveError } = useNotes.getState()
    if (notesSaveError) void save()
    for (const other of meetingsWithUnsavedNotes()) if (other !== meetingId) void rescue(other)
  }
  retry()
  const timer = setInterval(retry, RETRY_MS)
  return () => clearInterval(timer)
}

/** Turns the pad to another meeting, or to one that is about to begin. */
export function openNotes(meetingId: string | null): void {
  const before = useNotes.getState()
  if (meetingId !== null && meetingId === before.meetingId) return
  void flushNotes()
  const early = before.meetingId === null ? before.notes : ''
  useNotes.setState({ ...BLANK, meetingId, notes: early || earlyNotes() })
  if (meetingId !== null) void load(meetingId)
}

/** Takes every change of the notes, in their stored form. */
export function onNotesChange(notes: string): void {
  const { meetingId, isLoaded } = useNotes.getState()
  useNotes.setState({ notes })
  // Until the stored notes are known, these can't take their place: they will be added to them.
  if (meetingId !== null && isLoaded) keepNotes(meetingId, notes, mayBeStored(meetingId))
  else keepNotes(null, notes)
  clearTimeout(waitingSave)
  if (meetingId !== null) waitingSave = setTimeout(save, SAVE_AFTER_MS)
}

function mayBeStored(meetingId: string): string[] {
  const { stored = '', sent = '' } = notesAtCore(meetingId) ?? {}
  return [stored, sent]
}

/** Takes over what others make of the notes; answers the function that ends it. */
export function followNotes(): () => void {
  return ombrel.recording.onNotesChanged(takeChanged)
}

function takeChanged({ id, text }: { id: string; text: string }): void {
  const { meetingId, notes, isLoaded } = useNotes.getState()
  // Notes that are not read yet will come with the change.
  if (id !== meetingId || !isLoaded) return
  const together = takeNotes(id, text, notes)
  if (together === notes) return
  if (together === text) {
    useNotes.setState({ notes: text })
    forgetNotes(id)
  } else {
    onNotesChange(together)
  }
}

/** The text without its images has changed. */
export function onTextChange(text: string): void {
  onNotesChange(joinNoteImages(text, splitNoteImages(useNotes.getState().notes).images))
}

/** Saves now what is not saved yet; answers whether nothing is left. */
export function flushNotes(): Promise<boolean> {
  clearTimeout(waitingSave)
  return save()
}

async function save(): Promise<boolean> {
  const { meetingId, notes, isLoaded } = useNotes.getState()
  if (meetingId === null) return true
  if (!isLoaded) return load(meetingId)
  const isSaved = await store(meetingId, notes)
  if (useNotes.getState().meetingId === meetingId) useNotes.setState({ notesSaveError: !isSaved })
  return isSaved
}

async function store(meetingId: string, notes: string): Promise<boolean> {
  try {
    const isStored = mayBeStored(meetingId).every((text) => text === notes)
    if (!isStored) takeChanged({ id: meetingId, text: await sendNotes(meetingId, notes) })
  } catch {
    return false
  }
  if (unsavedNotes(meetingId).text === notes) forgetNotes(meetingId)
  return true
}

/** Puts what was written in the meantime under the notes that the meeting has already. */
async function load(meetingId: string): Promise<boolean> {
  const stored = await ombrel.recording.readNotes(meetingId).catch(() => null)
  const now = useNotes.getState()
  if (now.meetingId !== meetingId) return true
  if (now.isLoaded) return save()
  if (stored === null) {
    useNotes.setState({ notesSaveError: now.notes !== '' })
    return now.notes === ''
  }
  takeNotes(meetingId, stored, '')
  const notes = together(withUnsaved(meetingId, stored), now.notes)
  useNotes.setState({ notes, isLoaded: true })
  if (notes === stored) forgetNotes(meetingId)
  else keepNotes(meetingId, notes, [stored])
  forgetNotes(null)
  return save()
}

async function rescue(meetingId: string): Promise<void> {
  const stored = await ombrel.recording.readNotes(meetingId).catch(() => null)
  // The meeting may have come to the pad, which takes care of its notes.
  if (stored === null || useNotes.getState().meetingId === meetingId) return
  takeNotes(meetingId, stored, '')
  const notes = withUnsaved(meetingId, stored)
  keepNotes(meetingId, notes, [stored])
  if (await store(meetingId, notes)) return
  const meeting = await ombrel.meetings.get(meetingId).catch(() => undefined)
  if (meeting === null) forgetNotes(meetingId)
}

/** What an earlier page could not save takes the place of what it was written over; what others wrote since stays. */
function withUnsaved(meetingId: string, stored: string): string {
  const { text, over = [] } = unsavedNotes(meetingId)
  return text === undefined ? stored : joinText(over, text, stored)
}

function together(first: string, second: string): string {
  if (!second.trim()) return first
  if (!first.trim()) return second
  const [above, below] = [splitNoteImages(first), splitNoteImages(second)]
  return joinNoteImages(`${above.text.trimEnd()}\n\n${below.text}`, [...above.images, ...below.images])
}

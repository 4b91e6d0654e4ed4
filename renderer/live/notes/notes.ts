// The notes that the user takes during a meeting. This module keeps what the live window shows, saves it through the core, and
// merges it with changes that are made elsewhere.

import { create } from 'zustand'
import { joinNoteImages, splitNoteImages } from '../../../src/shared/meetings/note-images.ts'
import { joinText } from '../../../src/shared/words/merge-texts.ts'
import { notesAtCore, sendNotes, takeNotes } from '../../app/recording/notes-at-core.ts'
import { ombrel } from '../../ombrel.ts'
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
  /** Null while the recording is still starting. Notes that are typed then belong to the meeting that begins. */
  meetingId: string | null
  /** The notes in their stored form, which has the lines that refer to pictures at the end. */
  notes: string
  /** Whether `notes` contain those that the meeting had before. */
  isLoaded: boolean
  notesSaveError: boolean
  /** The pictures as `data:` URLs, by their paths in the meeting's folder. */
  noteImageUrls: Record<string, string>
  imageBusy: boolean
  /** Why the last picture was not added. */
  imageError: string | null
  /** The lines that referred to pictures before one was removed, while that can be undone. */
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

/**
 * Tries regularly to save notes that could not be saved, also those of earlier meetings that were open here. Returns a function
 * that stops this.
 */
export function keepSavingNotes(): () => void {
  const retry = () => {
    const { meetingId, notesSaveError } = useNotes.getState()
    if (notesSaveError) void save()
    for (const other of meetingsWithUnsavedNotes()) if (other !== meetingId) void saveLeftNotes(other)
  }
  retry()
  const timer = setInterval(retry, RETRY_MS)
  return () => clearInterval(timer)
}

/** Shows the notes of another meeting, or with null those of one that is about to begin. */
export function openNotes(meetingId: string | null): void {
  const before = useNotes.getState()
  if (meetingId !== null && meetingId === before.meetingId) return
  void flushNotes()
  const early = before.meetingId === null ? before.notes : ''
  useNotes.setState({ ...BLANK, meetingId, notes: early || earlyNotes() })
  if (meetingId !== null) void load(meetingId)
}

/** Shows and saves changed notes, which are in their stored form. */
export function onNotesChange(notes: string): void {
  const { meetingId, isLoaded } = useNotes.getState()
  useNotes.setState({ notes })
  // While the stored notes are not loaded, the typed ones are kept apart. They will be added to the stored ones.
  if (meetingId !== null && isLoaded) keepNotes(meetingId, notes, mayBeStored(meetingId))
  else keepNotes(null, notes)
  clearTimeout(waitingSave)
  if (meetingId !== null) waitingSave = setTimeout(save, SAVE_AFTER_MS)
}

/** Returns the texts of which the core has one: after a save without an answer, it isn't certain which. */
function mayBeStored(meetingId: string): string[] {
  const { stored = '', sent = '' } = notesAtCore(meetingId) ?? {}
  return [stored, sent]
}

/** Shows changes that are made to the notes elsewhere, for instance on the meeting's page. Returns a function that stops this. */
export function followNotes(): () => void {
  return ombrel.recording.onNotesChanged(takeChanged)
}

function takeChanged({ id, text }: { id: string; text: string }): void {
  const { meetingId, notes, isLoaded } = useNotes.getState()
  // If the notes are not loaded yet, they will already contain the change.
  if (id !== meetingId || !isLoaded) return
  const together = takeNotes(id, text, notes)
  if (together === notes) return
  if (together === text) {
    useNotes.setState({ notes: text })
    if (hasUnsaved(id)) keepNotes(id, text, [text])
  } else {
    onNotesChange(together)
  }
}

/** Takes what the user has typed: the text without the lines that refer to pictures. */
export function onTextChange(text: string): void {
  onNotesChange(joinNoteImages(text, splitNoteImages(useNotes.getState().notes).images))
}

/** Saves the notes at once. Returns false if that has failed. */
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
  if (!hasUnsaved(meetingId) && mayBeStored(meetingId).every((text) => text === notes)) return true
  try {
    const text = await sendNotes(meetingId, notes)
    if (unsavedNotes(meetingId).text === notes) forgetNotes(meetingId)
    takeChanged({ id: meetingId, text })
    return true
  } catch {
    return false
  }
}

/**
 * Whether notes are kept here that no save has confirmed. They are sent even if the core has the same text: after a failed save, it
 * has that only in its memory.
 */
const hasUnsaved = (meetingId: string) => unsavedNotes(meetingId).text !== undefined

/** Loads the stored notes and adds what was typed in the meantime below them. Returns whether all of it is saved. */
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
  const notes = appendNotes(withUnsaved(meetingId, stored), now.notes)
  useNotes.setState({ notes, isLoaded: true })
  if (notes !== stored || hasUnsaved(meetingId)) keepNotes(meetingId, notes, [stored])
  forgetNotes(null)
  return save()
}

/** Saves notes of an earlier meeting that could not be saved while it was open. */
async function saveLeftNotes(meetingId: string): Promise<void> {
  const stored = await ombrel.recording.readNotes(meetingId).catch(() => null)
  // If that meeting was opened here in the meantime, `load` takes care of its notes.
  if (stored === null || useNotes.getState().meetingId === meetingId) return
  takeNotes(meetingId, stored, '')
  const notes = withUnsaved(meetingId, stored)
  keepNotes(meetingId, notes, [stored])
  if (await store(meetingId, notes)) return
  const meeting = await ombrel.meetings.get(meetingId).catch(() => undefined)
  if (meeting === null) forgetNotes(meetingId)
}

/** Returns the stored notes with the changes that could not be saved before. What was written elsewhere since stays. */
function withUnsaved(meetingId: string, stored: string): string {
  const { text, over = [] } = unsavedNotes(meetingId)
  return text === undefined ? stored : joinText(over, text, stored)
}

function appendNotes(first: string, second: string): string {
  if (!second.trim()) return first
  if (!first.trim()) return second
  const [above, below] = [splitNoteImages(first), splitNoteImages(second)]
  return joinNoteImages(`${above.text.trimEnd()}\n\n${below.text}`, [...above.images, ...below.images])
}

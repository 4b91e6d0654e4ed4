// What stands below the user's notes: their pictures, and what could not be added or saved.

import { X } from 'lucide-react'
import { useEffect } from 'react'
import { noteImageRefs } from '../../../src/shared/meetings/note-images.ts'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { Lightbox } from '../../ui/overlays/lightbox.tsx'
import { PictureButton } from '../../ui/picture-button.tsx'
import { Skeleton } from '../../ui/skeleton.tsx'
import { removeNoteImage, restoreNoteImage, showNoteImages } from './note-pictures.ts'
import { useNotes } from './notes.ts'

const TEXTS = {
  en: {
    remove: 'Remove from notes',
    removed: 'Picture removed. ',
    undo: 'Undo',
    unsaved: "Notes aren't saving — kept in this window, retrying automatically.",
  },
  zh: {
    remove: '从笔记里去掉',
    removed: '图片已去掉。',
    undo: '撤销',
    unsaved: '笔记暂时没存上——文字留在这个窗口里，会自动重试。',
  },
}

/**
 * The pad loads this separately and draws it under its text field. Each part reads the shared
 * store itself and draws nothing while it has nothing to tell, so no props are needed.
 */
export function BelowNotes() {
  return (
    <>
      <Images />
      <ImageError />
      <RemovedImage />
      <NotesSaveError />
      <Lightbox />
    </>
  )
}

function Images() {
  // Without a selector, this draws again on every change of the store, typing included.
  const { meetingId, notes, noteImageUrls, imageBusy } = useNotes()
  const paths = noteImageRefs(notes)
  // The paths are a new array at each render, so the effect compares them as one string. Typing
  // leaves "images/note-1.png" the same and loads nothing; a second picture changes the string.
  const wanted = paths.join()

  // biome-ignore lint/correctness/useExhaustiveDependencies: only needed when there are other pictures
  useEffect(() => {
    // Pictures are read from a meeting's folder, so there is nothing to load before there is a
    // meeting. `showNoteImages` skips those that have an address already.
    if (meetingId && wanted) void showNoteImages(meetingId, notes)
  }, [meetingId, wanted])

  // While the first picture is being saved there is no path yet, but the row is needed for its
  // placeholder.
  if (paths.length === 0 && !imageBusy) return null
  // The order is reversed twice: pictures 1, 2, 3 are drawn as 3, 2, 1, and the reversed row shows
  // them as 1, 2, 3 again. The placeholder comes first here and so stands at the right end.
  return (
    // The row scrolls from its end, so that the newest picture is always visible.
    <div className="flex shrink-0 flex-row-reverse gap-2 overflow-x-auto px-4 pt-2 pb-2.5 *:first:mr-auto">
      {imageBusy && <Skeleton className="size-14 shrink-0" />}
      {paths.toReversed().map((path) => (
        <Thumbnail key={path} path={path} url={noteImageUrls[path]} />
      ))}
    </div>
  )
}

/**
 * Without an address yet, a placeholder takes the picture's place. Removing needs just the path,
 * so it works before the picture is loaded.
 */
function Thumbnail({ path, url }: { path: string; url?: string }) {
  const { remove } = TEXTS[useLanguage()]
  return (
    <div className="group relative shrink-0">
      {url ? <PictureButton url={url} className="max-h-14 max-w-40" /> : <Skeleton className="size-14" />}
      <button
        type="button"
        title={remove}
        aria-label={remove}
        onClick={() => removeNoteImage(path)}
        className="absolute -top-1.5 -right-1.5 grid size-4.5 place-items-center rounded-full bg-ink text-surface opacity-0 transition-opacity group-hover:opacity-100 focus-visible:opacity-100"
      >
        <X size={11} aria-hidden />
      </button>
    </div>
  )
}

function ImageError() {
  const imageError = useNotes((pad) => pad.imageError)
  return imageError && <Problem>{imageError}</Problem>
}

function RemovedImage() {
  const { removed, undo } = TEXTS[useLanguage()]
  // Null means that there is nothing to undo. `removeNoteImage` clears the list after seven
  // seconds, and the offer goes with it.
  const isRemoved = useNotes((pad) => pad.imagesBeforeRemoval !== null)
  return (
    isRemoved && (
      <p role="status" className="shrink-0 px-4 pt-1.5 pb-2 text-sm text-muted">
        {removed}
        <LinkButton onClick={restoreNoteImage}>{undo}</LinkButton>
      </p>
    )
  )
}

/** Says that notes could not be saved yet. The summary at the end of the meeting shows this too. */
export function NotesSaveError() {
  const { unsaved } = TEXTS[useLanguage()]
  const notesSaveError = useNotes((pad) => pad.notesSaveError)
  return notesSaveError && <Problem>{unsaved}</Problem>
}

/**
 * The role `alert` makes screen readers announce the message when it appears.
 */
function Problem({ children }: { children: string }) {
  return (
    <p role="alert" className="shrink-0 px-4 pt-1.5 pb-2 text-sm text-danger">
      {children}
    </p>
  )
}

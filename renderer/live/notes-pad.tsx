// The field for the user's notes during a meeting. Notes are saved automatically; pictures can be pasted or dropped into them.

import { X } from 'lucide-react'
import { type DragEvent, useEffect } from 'react'
import { noteImageRefs, splitNoteImages } from '../../src/shared/meetings/note-images.ts'
import { classes } from '../ui/classes.ts'
import { useSharedText } from '../ui/fields/shared-text.ts'
import { isImage, onImagesPasted } from '../ui/image-files.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { PictureButton } from '../ui/picture-button.tsx'
import { Skeleton } from '../ui/skeleton.tsx'
import { addNoteImages, removeNoteImage, restoreNoteImage, showNoteImages } from './note-pictures.ts'
import { flushNotes, onTextChange, useNotes } from './notes.ts'

/** With `fills`, the field takes all the height there is. Otherwise it grows with its text, up to a third of the window. */
export function NotesPad({ fills }: { fills: boolean }) {
  const text = useNotes((pad) => splitNoteImages(pad.notes).text)
  return (
    <section
      aria-label="Notes"
      className={classes(
        'flex min-h-22 shrink-2 flex-col overflow-y-auto',
        fills ? 'flex-1' : 'mb-1.5 max-h-[34vh]',
      )}
    >
      <textarea
        aria-label="Notes"
        placeholder="Jot notes — saved automatically… (paste or drop a screenshot too)"
        {...useSharedText(text, onTextChange)}
        onBlur={() => void flushNotes()}
        onPaste={takePastedImages}
        onDragOver={acceptImages}
        onDrop={takeDroppedImages}
        className={classes(
          'min-h-22 w-full resize-none bg-transparent px-4 py-2 text-read text-ink outline-none',
          fills ? 'flex-1' : 'field-sizing-content',
        )}
      />
      <Images />
      <ImageError />
      <RemovedImage />
      <NotesSaveError />
    </section>
  )
}

/** Says that notes could not be saved yet. The summary at the end of the meeting shows this too. */
export function NotesSaveError() {
  const notesSaveError = useNotes((pad) => pad.notesSaveError)
  return (
    notesSaveError && <Problem>Notes aren't saving — kept in this window, retrying automatically.</Problem>
  )
}

function ImageError() {
  const imageError = useNotes((pad) => pad.imageError)
  return imageError && <Problem>{imageError}</Problem>
}

function RemovedImage() {
  const isRemoved = useNotes((pad) => pad.imagesBeforeRemoval !== null)
  return (
    isRemoved && (
      <p role="status" className="shrink-0 px-4 pt-1.5 pb-2 text-sm text-muted">
        Picture removed. <LinkButton onClick={restoreNoteImage}>Undo</LinkButton>
      </p>
    )
  )
}

function Problem({ children }: { children: string }) {
  return (
    <p role="alert" className="shrink-0 px-4 pt-1.5 pb-2 text-sm text-danger">
      {children}
    </p>
  )
}

function Images() {
  const { meetingId, notes, noteImageUrls, imageBusy } = useNotes()
  const paths = noteImageRefs(notes)
  const wanted = paths.join()

  // biome-ignore lint/correctness/useExhaustiveDependencies: only needed when there are other pictures
  useEffect(() => {
    if (meetingId && wanted) void showNoteImages(meetingId, notes)
  }, [meetingId, wanted])

  if (paths.length === 0 && !imageBusy) return null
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

function Thumbnail({ path, url }: { path: string; url?: string }) {
  return (
    <div className="group relative shrink-0">
      {url ? <PictureButton url={url} className="max-h-14 max-w-40" /> : <Skeleton className="size-14" />}
      <button
        type="button"
        title="Remove from notes"
        aria-label="Remove from notes"
        onClick={() => removeNoteImage(path)}
        className="absolute -top-1.5 -right-1.5 grid size-4.5 place-items-center rounded-full bg-ink text-surface opacity-0 transition-opacity group-hover:opacity-100 focus-visible:opacity-100"
      >
        <X size={11} aria-hidden />
      </button>
    </div>
  )
}

const takePastedImages = onImagesPasted(addNoteImages)

function acceptImages(event: DragEvent) {
  if ([...event.dataTransfer.items].some((item) => item.kind === 'file' && isImage(item)))
    event.preventDefault()
}

function takeDroppedImages(event: DragEvent) {
  const images = [...event.dataTransfer.files].filter(isImage)
  if (images.length === 0) return
  event.preventDefault()
  void addNoteImages(images)
}

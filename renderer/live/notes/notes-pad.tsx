// The field for the user's notes during a meeting. Notes are saved automatically; pictures can be pasted or dropped into them.

import type { DragEvent } from 'react'
import { splitNoteImages } from '../../../src/shared/meetings/note-images.ts'
import { AfterDrawing } from '../../app/after-drawing.tsx'
import { lateScreen } from '../../app/late-screen.tsx'
import { classes } from '../../ui/classes.ts'
import { useSharedText } from '../../ui/fields/shared-text.ts'
import { isImage, onImagesPasted } from '../../ui/image-files.ts'
import { useLanguage } from '../../ui/language.ts'
import { flushNotes, onTextChange, useNotes } from './notes.ts'

/**
 * Imported on demand, so that the text field doesn't have to wait for the code that shows
 * pictures.
 */
const BelowNotes = lateScreen(async () => (await import('./below-notes.tsx')).BelowNotes)

const TEXTS = {
  en: {
    notes: 'Notes',
    placeholder: 'Jot notes — saved automatically… (paste or drop a screenshot too)',
  },
  zh: { notes: '笔记', placeholder: '随手记——自动保存…（也可以粘贴或拖入截图）' },
}

/** With `fills`, the field takes all the height there is. Otherwise it grows with its text, up to a third of the window. */
export function NotesPad({ fills }: { fills: boolean }) {
  const { notes, placeholder } = TEXTS[useLanguage()]
  // The field shows the text without the image lines. `onTextChange` joins them to the text again,
  // so editing can't delete a picture.
  const text = useNotes((pad) => splitNoteImages(pad.notes).text)
  return (
    <section
      aria-label={notes}
      className={classes(
        'flex min-h-22 shrink-2 flex-col overflow-y-auto',
        fills ? 'flex-1' : 'mb-1.5 max-h-[34vh]',
      )}
    >
      <textarea
        aria-label={notes}
        placeholder={placeholder}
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
      <AfterDrawing>
        <BelowNotes />
      </AfterDrawing>
    </section>
  )
}

/**
 * Loads the code for pictures when some are pasted or dropped. Later calls get the same module.
 */
async function addNoteImages(files: File[]) {
  const pictures = await import('./note-pictures.ts')
  await pictures.addNoteImages(files)
}

const takePastedImages = onImagesPasted(addNoteImages)

/**
 * A browser allows a drop only where the drag-over event is cancelled. During the drag it doesn't
 * give out the files yet, so the kinds of the items are checked instead.
 */
function acceptImages(event: DragEvent) {
  if ([...event.dataTransfer.items].some((item) => item.kind === 'file' && isImage(item)))
    event.preventDefault()
}

function takeDroppedImages(event: DragEvent) {
  const images = [...event.dataTransfer.files].filter(isImage)
  // A drop without pictures, such as marked text, is left to the browser.
  if (images.length === 0) return
  // Otherwise the browser would handle the dropped file itself, for example by opening it in place
  // of the page.
  event.preventDefault()
  void addNoteImages(images)
}

/*
 * Shows the user's notes in one of four states: a skeleton until they are known, an editor, a
 * shortened preview, or a button to add some. The page store holds both the text and whether it is
 * being edited; typing and leaving the editor go through `typeNotes` and `saveNotes`. The preview
 * gets the text without its pictures, which follow below in every state.
 */
import { type FocusEvent, useState } from 'react'
import { noteImageRefs, splitNoteImages } from '../../../../src/shared/meetings/note-images.ts'
import { CopyIconButton } from '../../../app/copy-button.tsx'
import { Markdown } from '../../../markdown/markdown.tsx'
import { Button } from '../../../ui/button.tsx'
import { useLanguage } from '../../../ui/language.ts'
import { Skeleton } from '../../../ui/skeleton.tsx'
import { editNotes, saveNotes, typeNotes } from '../editing/notes-edit.ts'
import { opensEditor } from '../editing/opens-editor.ts'
import { TextEditor } from '../editing/text-editor.tsx'
import { usePage } from '../page-state.ts'
import { Section } from '../section.tsx'
import { NotePictures } from './note-pictures.tsx'
import { useCutHeight } from './use-cut-height.ts'

const TEXTS = {
  en: {
    title: 'Notes',
    copy: 'Copy notes',
    placeholder: 'Add your own notes for this meeting…',
    add: '+ Add your own notes for this meeting',
    expand: 'Expand',
    collapse: 'Collapse',
  },
  zh: {
    title: '笔记',
    copy: '复制笔记',
    placeholder: '给这场会议写点你自己的笔记…',
    add: '+ 给这场会议写点笔记',
    expand: '展开',
    collapse: '收起',
  },
}

/** Shows the user's own notes on the meeting, which can be edited here. */
export function Notes() {
  const texts = TEXTS[useLanguage()]
  const notes = usePage((page) => page.notes)
  const isEditing = usePage((page) => page.isEditingNotes)
  // Looks at the whole notes, while `text` below lacks the pictures. Notes made of pictures alone
  // can therefore be copied, although the button for adding notes appears in place of a preview.
  const hasNotes = Boolean(notes?.trim())
  const { text } = splitNoteImages(notes ?? '')
  return (
    <Section
      name="notes"
      title={texts.title}
      aside={hasNotes && !isEditing && <CopyIconButton label={texts.copy} getText={() => notes ?? ''} />}
    >
      {notes === null ? (
        // Nothing can be typed until the stored notes are known, so that they aren't overwritten.
        <Skeleton className="my-1.75 h-4 w-60" />
      ) : isEditing ? (
        <TextEditor
          label={texts.title}
          placeholder={texts.placeholder}
          text={notes}
          onType={typeNotes}
          onLeave={() => void saveNotes()}
        />
      ) : text.trim() ? (
        <Preview text={text} />
      ) : (
        <Button variant="quiet" className="-ml-3" onClick={editNotes}>
          {texts.add}
        </Button>
      )}
      <NotePictures paths={noteImageRefs(notes ?? '')} />
    </Section>
  )
}

/**
 * Cuts long notes to the height that `useCutHeight` gives, with buttons to expand and collapse
 * them. The buttons stand beside the element that opens the editor and not inside it, so pressing
 * them doesn't reach its handlers.
 */
function Preview({ text }: { text: string }) {
  const { expand, collapse } = TEXTS[useLanguage()]
  // Lost when the editor takes the place of the preview, so the notes are collapsed again after
  // editing.
  const [isExpanded, setExpanded] = useState(false)
  const { content, cutHeight, isCut } = useCutHeight()
  const isCollapsed = isCut && !isExpanded
  // The ref is on the inner element, because `maxHeight` limits only the outer one and the full
  // height can still be measured inside. `flow-root` keeps the margins of the text within that
  // height. Of the two spreads, the later would replace a handler of the same name in the earlier.
  return (
    <div className="relative">
      <div
        {...opensEditor(editNotes)}
        {...showsFocusedLinks(() => setExpanded(true))}
        className="cursor-text overflow-clip rounded-md text-read outline-offset-4"
        style={isExpanded ? undefined : { maxHeight: cutHeight }}
      >
        <div ref={content} className="flow-root">
          <Markdown content={text} className="whitespace-pre-line" />
        </div>
      </div>
      {isCollapsed && (
        <span className="absolute -right-1.5 bottom-0 bg-linear-to-r from-transparent to-surface to-30% pl-10">
          <Button variant="quiet" size="sm" onClick={() => setExpanded(true)}>
            {expand}
          </Button>
        </span>
      )}
      {isCut && isExpanded && (
        <Button variant="quiet" size="sm" className="mt-1 -ml-2" onClick={() => setExpanded(false)}>
          {collapse}
        </Button>
      )}
    </div>
  )
}

/** Expands the notes when the keyboard moves the focus to a link in them, which may be in the hidden part. */
const showsFocusedLinks = (expand: () => void) => ({
  // Focus events bubble in React, so the handler on the container hears of the links inside.
  // `:focus-visible` leaves out a link that was merely clicked with the mouse, so the text doesn't
  // grow under the pointer.
  onFocus: ({ target }: FocusEvent<HTMLElement>) => {
    if (target.matches('a:focus-visible')) expand()
  },
})

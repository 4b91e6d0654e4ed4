import { history } from 'prosemirror-history'
import { keymap } from 'prosemirror-keymap'
import { Fragment, Slice } from 'prosemirror-model'
import { EditorState, TextSelection } from 'prosemirror-state'
import { EditorView } from 'prosemirror-view'
import { useEffect, useRef } from 'react'
import { textIn } from '../../../../src/shared/interface-language.ts'
import { languageNow } from '../../../ui/language.ts'
import { takeClickedPlace } from './clicked-place.ts'
import { KEYS } from './summary-keys.ts'
import { copiedText, linesOf, markdownOf, pastedLines } from './summary-lines.ts'

interface SummaryEditorProps {
  /** The summary in Markdown. */
  text: string
  /** Called with the whole summary in Markdown after each change. */
  onType: (text: string) => void
}

/** Edits the summary of a meeting. The text looks as it does on the page, without Markdown marks. */
export function SummaryEditor({ text, onType }: SummaryEditorProps) {
  const place = useRef<HTMLDivElement>(null)
  const first = useRef(text)
  const type = useRef(onType)
  type.current = onType

  useEffect(() => {
    const view = new EditorView(place.current!, {
      state: stateOf(first.current),
      attributes: {
        role: 'textbox',
        'aria-multiline': 'true',
        'aria-label': textIn(languageNow(), { en: 'Summary', zh: '纪要' }),
        class: 'text-read wrap-anywhere whitespace-pre-wrap outline-none *:first:mt-0 *:last:mb-0',
      },
      clipboardTextParser: (pasted) => new Slice(Fragment.from(pastedLines(pasted)), 1, 1),
      clipboardTextSerializer: ({ content }) => copiedText(content),
      dispatchTransaction(transaction) {
        view.updateState(view.state.apply(transaction))
        if (transaction.docChanged) type.current(markdownOf(view.state.doc))
      },
    })
    view.focus()
    return () => view.destroy()
  }, [])

  return <div ref={place} />
}

function stateOf(text: string): EditorState {
  const doc = linesOf(text)
  const shown = doc.textBetween(0, doc.content.size, '\n')
  const before = shown.slice(0, takeClickedPlace(shown))
  // ProseMirror counts two positions between two lines, while the text only has a line break there.
  const caret = 1 + before.length + before.split('\n').length - 1
  return EditorState.create({
    doc,
    selection: TextSelection.create(doc, caret),
    plugins: [history(), keymap(KEYS)],
  })
}

import { useEffect, useRef, useState } from 'react'
import { putCaret } from '../../ui/fields/put-caret.ts'
import { useLanguage } from '../../ui/language.ts'
import { cancelBody, saveBody, typeBody } from './body-edits.ts'
import { useOpenPage } from './page-state.ts'

const TEXTS = {
  en: {
    label: 'Text of the page',
    hint: 'Write something. This takes Markdown, and [[links]] to other pages.',
  },
  zh: { label: '页面的文字', hint: '写点什么吧。可以用 Markdown，也可以用 [[链接]] 指向其他页面。' },
}

/**
 * The editor for the Markdown of a page. The text area keeps the text itself and isn't drawn again with each letter, since a page
 * can have a megabyte.
 */
export function BodyEditor() {
  const { label, hint } = TEXTS[useLanguage()]
  const area = useRef<HTMLTextAreaElement>(null)
  const [first] = useState(() => useOpenPage.getState().draft!.text)
  const held = useRef(first)

  useEffect(() => {
    // The cursor begins at the top, where the reader was, but after the heading: text typed before "#" would make the title part
    // of the text.
    const start = /^(?:#[ \t][^\n]*\n+)?/.exec(first)![0].length
    putCaret(area.current!, start)

    return useOpenPage.subscribe(({ draft }) => {
      // "Undo" can bring back a cancelled edit while the editor is open again.
      if (!draft || draft.text === held.current) return
      held.current = draft.text
      area.current!.value = draft.text
    })
  }, [first])

  return (
    <textarea
      ref={area}
      aria-label={label}
      placeholder={hint}
      defaultValue={first}
      onChange={({ target }) => {
        held.current = target.value
        typeBody(held.current)
      }}
      // The editor of a summary has these keys, too.
      onKeyDown={({ key, metaKey, ctrlKey }) => {
        if (key === 'Escape') cancelBody()
        if (key === 'Enter' && (metaKey || ctrlKey)) void saveBody()
      }}
      className="h-[68vh] w-full resize-none rounded-lg border border-line bg-card px-4 py-3 font-mono text-base text-ink shadow-card outline-none focus:border-ink/45"
    />
  )
}

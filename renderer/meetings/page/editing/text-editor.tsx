/*
 * Shows a long text as a textarea that grows with its content, and hands typing and leaving to its
 * caller; it saves nothing itself.
 */
import { useEffect } from 'react'
import { putCaret } from '../../../ui/fields/put-caret.ts'
import { useSharedText } from '../../../ui/fields/shared-text.ts'
import { takeClickedPlace } from './clicked-place.ts'

interface TextEditorProps {
  label: string
  placeholder: string
  text: string
  onType: (text: string) => void
  onLeave: () => void
}

/** Edits a long text in the place where it is otherwise shown. */
export function TextEditor({ label, placeholder, text, onType, onLeave }: TextEditorProps) {
  const typing = useSharedText(text, onType)

  // The effect waits until the textarea exists, since the caret can only be placed in a mounted
  // element.
  useEffect(() => {
    const area = typing.ref.current!
    putCaret(area, takeClickedPlace(area.value))
  }, [typing.ref])

  return (
    <textarea
      aria-label={label}
      placeholder={placeholder}
      {...typing}
      onKeyDown={(event) => {
        // Escape only takes the focus away, so it ends in `onLeave` like a click elsewhere and
        // discards nothing here.
        if (event.key === 'Escape') event.currentTarget.blur()
      }}
      onBlur={onLeave}
      className="-mx-3 field-sizing-content min-h-28 w-[calc(100%+24px)] resize-none rounded-lg border border-line bg-card px-3 py-2 text-read text-ink shadow-card outline-none focus:border-ink/45"
    />
  )
}

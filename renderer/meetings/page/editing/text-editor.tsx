import { useEffect } from 'react'
import { useSharedText } from '../../../ui/shared-text.ts'
import { writeOn } from '../../../ui/write-on.ts'

interface TextEditorProps {
  label: string
  placeholder: string
  text: string
  onType: (text: string) => void
  onLeave: () => void
  /** Without it Escape leaves the editor. */
  onEscape?: () => void
}

/** A long text in the place where it is read. */
export function TextEditor({ label, placeholder, text, onType, onLeave, onEscape }: TextEditorProps) {
  const typing = useSharedText(text, onType)

  useEffect(() => writeOn(typing.ref.current!), [typing.ref])

  return (
    <textarea
      aria-label={label}
      placeholder={placeholder}
      {...typing}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
        if (onEscape) onEscape()
        else event.currentTarget.blur()
      }}
      onBlur={onLeave}
      className="-mx-3 field-sizing-content min-h-28 w-[calc(100%+24px)] resize-none rounded-lg border border-line bg-card px-3 py-2 text-read text-ink shadow-card outline-none focus:border-ink/45"
    />
  )
}

import { useEffect, useRef } from 'react'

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
  const area = useRef<HTMLTextAreaElement>(null)

  // One goes on writing at the end, but the page stays where the reader was.
  useEffect(() => {
    const { value } = area.current!
    area.current!.focus({ preventScroll: true })
    area.current!.setSelectionRange(value.length, value.length)
  }, [])

  return (
    <textarea
      ref={area}
      aria-label={label}
      placeholder={placeholder}
      value={text}
      onChange={(event) => onType(event.target.value)}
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

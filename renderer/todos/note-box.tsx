import { useEffect, useRef } from 'react'
import { LONGEST_NOTE } from '../../src/shared/tasks/longest-note.ts'
import { useLanguage } from '../ui/language.ts'

const EDIT = { en: 'Edit the note', zh: '编辑便签' }

/**
 * The box in which a note is written. Enter saves the note, and so does leaving the box; Escape cancels. When the core has refused
 * the text (`isRefused`), only Enter sends it again.
 */
export function NoteBox({
  text,
  placeholder,
  isRefused = false,
  onType,
  onSave,
  onCancel,
}: {
  text: string
  placeholder?: string
  isRefused?: boolean
  onType: (text: string) => void
  onSave: () => void
  onCancel: () => void
}) {
  const language = useLanguage()
  const box = useRef<HTMLTextAreaElement>(null)
  // The box also loses the focus when it closes. That must neither save twice nor save a cancelled text.
  const isSettled = useRef(false)
  const settle = (how: () => void) => {
    if (isSettled.current) return
    isSettled.current = true
    how()
  }

  useEffect(() => {
    box.current?.focus()
    box.current?.setSelectionRange(LONGEST_NOTE, LONGEST_NOTE)
  }, [])

  return (
    <textarea
      ref={box}
      aria-label={placeholder ?? EDIT[language]}
      placeholder={placeholder}
      maxLength={LONGEST_NOTE}
      value={text}
      onChange={(event) => onType(event.target.value)}
      onKeyDown={(event) => {
        if (event.key === 'Escape') settle(onCancel)
        if (event.key !== 'Enter' || event.shiftKey) return
        event.preventDefault()
        settle(onSave)
      }}
      onBlur={() => isRefused || settle(onSave)}
      className="-mx-1.5 -my-0.5 field-sizing-content w-[calc(100%+12px)] resize-none rounded-md bg-surface/75 px-1.5 py-0.5 wrap-anywhere text-ink outline-2 outline-ink/45"
    />
  )
}

// A text field that stores its text with Enter, and when the user leaves it: with Tab or a click elsewhere, or by closing the screen
// or the window. In a field of one line, Escape brings the stored text back; a longer text would be too much to lose by one key.

import { type ComponentProps, type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { OWN_ESCAPE } from '../behaviour/own-escape.ts'
import { TextArea, TextField } from './field.tsx'

interface SavedFieldProps {
  label: string
  /** The stored text. */
  value: string
  /** Stores the text, which has no spaces around it, and returns whether that worked. */
  onSave: (text: string) => Promise<boolean>
  /** Shown while the field has a text that could not be stored. */
  refused: string
  /** For a text of several lines: how many are shown at least. */
  rows?: number
  placeholder?: string
  maxLength?: number
  disabled?: boolean
  className?: string
}

export function SavedField({ value, onSave, refused, rows, ...rest }: SavedFieldProps) {
  /** Null while the field shows the stored text. */
  const [typed, setTyped] = useState<string | null>(null)
  const [isRefused, setRefused] = useState(false)
  const unsaved = useRef<string | null>(null)

  function keep(text: string | null) {
    unsaved.current = text
    setTyped(text)
  }

  async function store(field?: Element) {
    const text = unsaved.current?.trim()
    if (text === undefined) return
    // When the user has only changed to another window, the field still has the focus. It keeps the text as typed, even a space
    // at its end, so that they can go on.
    if (!field || field !== document.activeElement) keep(null)
    const isStored = text === value || (await onSave(text))
    setRefused(!isStored)
    // The text that could not be stored comes back into the field. Leaving the field again tries once more.
    if (!isStored && unsaved.current === null) keep(text)
  }

  function press(event: KeyboardEvent) {
    if (event.key === 'Enter') void store()
    if (event.key !== 'Escape' || typed === null) return
    event.preventDefault()
    keep(null)
    setRefused(false)
  }

  const leave = useEffectEvent(() => void store())
  useEffect(() => {
    // "beforeunload" comes early enough for the core to store the text when the window closes; "pagehide" comes also when only
    // the page is left.
    window.addEventListener('beforeunload', leave)
    window.addEventListener('pagehide', leave)
    return () => {
      window.removeEventListener('beforeunload', leave)
      window.removeEventListener('pagehide', leave)
      leave()
    }
  }, [])

  const shared = {
    ...rest,
    hideLabel: true,
    value: typed ?? value,
    error: isRefused ? refused : null,
  } satisfies ComponentProps<typeof TextField>

  if (rows) {
    return (
      <TextArea
        {...shared}
        rows={rows}
        onChange={(event) => keep(event.target.value)}
        onBlur={({ target }) => void store(target)}
      />
    )
  }
  return (
    <TextField
      {...shared}
      {...(typed !== null && OWN_ESCAPE)}
      onKeyDown={press}
      onChange={(event) => keep(event.target.value)}
      onBlur={({ target }) => void store(target)}
    />
  )
}

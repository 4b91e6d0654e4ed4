// A text that is stored when its field is left: with Tab, Enter or a press elsewhere, and also when the screen or the
// window closes over it.

import { type ComponentProps, useEffect, useEffectEvent, useRef, useState } from 'react'
import { TextArea, TextField } from './field.tsx'

interface SavedFieldProps {
  label: string
  /** As it is stored. */
  value: string
  /** Answers whether the text was stored. Spaces around it are gone. */
  onSave: (text: string) => Promise<boolean>
  /** Said while a text is in the field that could not be stored. */
  refused: string
  /** Several lines, this many at least. */
  rows?: number
  placeholder?: string
  maxLength?: number
  disabled?: boolean
  className?: string
}

export function SavedField({ value, onSave, refused, rows, ...rest }: SavedFieldProps) {
  /** null while the field shows what is stored. */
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
    // Whoever only looks into another window goes on writing where they were, behind the space that they typed last.
    if (!field || field !== document.activeElement) keep(null)
    const isStored = text === value || (await onSave(text))
    setRefused(!isStored)
    // Nobody has to type it again, and leaving the field once more tries again.
    if (!isStored && unsaved.current === null) keep(text)
  }

  const leave = useEffectEvent(() => void store())
  useEffect(() => {
    // The first comes while the core still listens, the second also when only the page goes.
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
      onChange={(event) => keep(event.target.value)}
      onBlur={({ target }) => void store(target)}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
    />
  )
}

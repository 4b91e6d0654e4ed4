// A line of text with the button that sends it, which Enter presses too. What is stored by itself is a SavedField.

import type { ReactNode } from 'react'
import { classes } from '../classes.ts'
import { TextField } from './field.tsx'

interface FieldFormProps {
  label: string
  placeholder?: string
  value: string
  onType: (text: string) => void
  onSend: () => void
  /** For a form that was opened to be typed in. */
  takesFocus?: boolean
  className?: string
  /** The button of the type "submit", and what else stands beside the field. */
  children: ReactNode
}

export function FieldForm({ onType, onSend, takesFocus, className, children, ...field }: FieldFormProps) {
  return (
    <form
      className={classes('flex flex-wrap gap-2', className)}
      onSubmit={(event) => {
        event.preventDefault()
        onSend()
      }}
    >
      <TextField
        {...field}
        ref={takesFocus ? takeFocus : undefined}
        hideLabel
        onChange={(event) => onType(event.target.value)}
        className="min-w-48 flex-1"
      />
      {children}
    </form>
  )
}

const takeFocus = (field: HTMLInputElement | null) => field?.focus()

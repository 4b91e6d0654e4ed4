// A text field with a button that sends the text; Enter sends it too. For a text that is stored without a button, use
// `SavedField`.

import type { ReactNode } from 'react'
import { focusAtOnce } from '../behaviour/keep-focus.ts'
import { classes } from '../classes.ts'
import { TextField } from './field.tsx'

interface FieldFormProps {
  label: string
  placeholder?: string
  value: string
  onType: (text: string) => void
  onSend: () => void
  /** Set when the form opens because the user wants to type in it. */
  takesFocus?: boolean
  className?: string
  /** A button of the type "submit", and anything else beside the field. */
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
        ref={takesFocus ? focusAtOnce : undefined}
        hideLabel
        onChange={(event) => onType(event.target.value)}
        className="flex-1 basis-48"
      />
      {children}
    </form>
  )
}

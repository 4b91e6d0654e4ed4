/*
 * Sets up `InlineField` for the long text of a note; the props after the spread win over those of
 * the caller.
 */
import type { ComponentProps } from 'react'
import { LONGEST_NOTE } from '../../src/shared/tasks/longest-note.ts'
import { InlineField } from '../app/inline-field.tsx'

export function NoteBox(field: ComponentProps<typeof InlineField>) {
  return (
    <InlineField
      {...field}
      isLong
      maxLength={LONGEST_NOTE}
      className="-mx-1.5 -my-0.5 field-sizing-content w-[calc(100%+12px)]! resize-none bg-surface/75 px-1.5 py-0.5 wrap-anywhere"
    />
  )
}

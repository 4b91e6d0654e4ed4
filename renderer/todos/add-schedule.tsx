import { type RefObject, useLayoutEffect, useRef } from 'react'
import { ROUTINE, WhenFields } from '../schedules/when-fields.tsx'
import { Button } from '../ui/button.tsx'
import { TextField } from '../ui/fields/field.tsx'
import { addTask, changeFields, clearForm, type Kind, useAddForm } from './add-form.ts'

const LONGEST_TITLE = 80

/** The form that adds a reminder or a routine. `opener` is the button that opened it, and gets the focus when the form closes. */
export function AddSchedule({ kind, opener }: { kind: Kind; opener: RefObject<HTMLButtonElement | null> }) {
  const { title, fields, isAdding } = useAddForm()
  const form = useRef<HTMLFormElement>(null)
  const titleBox = useRef<HTMLInputElement>(null)

  useLayoutEffect(() => {
    titleBox.current?.focus()
    const box = form.current
    return () => {
      const { activeElement, body } = document
      if (activeElement === body || box?.contains(activeElement)) opener.current?.focus()
    }
  }, [opener])

  return (
    <form
      ref={form}
      aria-label={`New ${kind}`}
      onSubmit={(event) => {
        event.preventDefault()
        void addTask()
      }}
      onKeyDown={({ key, currentTarget, target }) => {
        // The list of the field "Repeat" is drawn outside the form. Escape there must only close the list.
        const isHere = currentTarget.contains(target as Node)
        if (key === 'Escape' && isHere) clearForm()
      }}
      className="mb-3 flex flex-wrap items-center gap-2"
    >
      <TextField
        ref={titleBox}
        hideLabel
        label="Title"
        placeholder={kind === 'reminder' ? 'Remind me to…' : 'Every time, remind me to…'}
        maxLength={LONGEST_TITLE}
        value={title}
        onChange={(event) => useAddForm.setState({ title: event.target.value })}
        className="min-w-52 flex-1"
      />
      <WhenFields
        timing={fields}
        repeats={kind === 'routine' ? ROUTINE : undefined}
        onChange={changeFields}
      />
      <Button type="submit" variant="primary" disabled={!title.trim()} busy={isAdding}>
        Add
      </Button>
      <Button variant="quiet" onClick={clearForm}>
        Cancel
      </Button>
    </form>
  )
}

/*
 * Draws the form for a new reminder or routine. What the user enters lives in the store
 * `useAddForm`: the fields write to it, and `addTask` reads it on submit, so the component passes
 * no values along. Its own refs serve the focus alone, which goes to the title when the form
 * appears and back to the opener when it goes.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { ROUTINE, WhenFields } from '../schedules/when-fields.tsx'
import { Button } from '../ui/button.tsx'
import { TextField } from '../ui/fields/field.tsx'
import { useLanguage } from '../ui/language.ts'
import { addTask, changeFields, clearForm, type Kind, useAddForm } from './add-form.ts'

const LONGEST_TITLE = 80

const TEXTS = {
  en: {
    reminder: { form: 'New reminder', hint: 'Remind me to…' },
    routine: { form: 'New routine', hint: 'Every time, remind me to…' },
    title: 'Title',
    add: 'Add',
    cancel: 'Cancel',
  },
  zh: {
    reminder: { form: '新提醒', hint: '提醒我…' },
    routine: { form: '新例行任务', hint: '每次到点提醒我…' },
    title: '标题',
    add: '添加',
    cancel: '取消',
  },
}

/** The form that adds a reminder or a routine. `opener` is the button that opened it, and gets the focus when the form closes. */
export function AddSchedule({ kind, opener }: { kind: Kind; opener: RefObject<HTMLButtonElement | null> }) {
  // Reads the whole store, so each typed character draws the form again.
  const { title, fields, isAdding } = useAddForm()
  const texts = TEXTS[useLanguage()]
  const form = useRef<HTMLFormElement>(null)
  const titleBox = useRef<HTMLInputElement>(null)

  useLayoutEffect(() => {
    titleBox.current?.focus()
    // Kept in a constant for the cleanup, because React can have emptied the ref by then.
    const box = form.current
    return () => {
      const { activeElement, body } = document
      // The body is the active element when nothing has the focus. If the user has already moved
      // to a field elsewhere, the focus stays there.
      if (activeElement === body || box?.contains(activeElement)) opener.current?.focus()
    }
  }, [opener])

  return (
    <form
      ref={form}
      aria-label={texts[kind].form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void addTask()
      }}
      onKeyDown={({ key, currentTarget, target }) => {
        // The list of the field "Repeat" is drawn outside the form. Escape there must only close the list.
        const isHere = currentTarget.contains(target as Node)
        // React passes events up the component tree, even from elements drawn elsewhere in the
        // page, hence the check against the DOM. `clearForm` also drops the typed title, which
        // closing with `toggleForm` keeps.
        if (key === 'Escape' && isHere) clearForm()
      }}
      className="mb-3 flex flex-wrap items-center gap-2"
    >
      <TextField
        ref={titleBox}
        hideLabel
        label={texts.title}
        placeholder={texts[kind].hint}
        maxLength={LONGEST_TITLE}
        value={title}
        onChange={(event) => useAddForm.setState({ title: event.target.value })}
        className="flex-1 basis-52"
      />
      <WhenFields
        timing={fields}
        repeats={kind === 'routine' ? ROUTINE : undefined}
        onChange={changeFields}
      />
      <Button type="submit" variant="primary" disabled={!title.trim()} busy={isAdding}>
        {texts.add}
      </Button>
      <Button variant="quiet" onClick={clearForm}>
        {texts.cancel}
      </Button>
    </form>
  )
}

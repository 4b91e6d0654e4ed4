/*
 * Draws the form for one task and sends each edit straight to the store in open-form.ts. The
 * values come back through the form property, so the component holds no copy of them. Submitting
 * calls saveForm, which reads the store itself, and the form goes away once the store has none.
 */
import { useEffect, useRef } from 'react'
import { isPlainReminder, TASK_TITLE_CHARS } from '../../src/shared/tasks/plain-reminder.ts'
import { Button } from '../ui/button.tsx'
import { TextArea, TextField } from '../ui/fields/field.tsx'
import { putCaret } from '../ui/fields/put-caret.ts'
import { useLanguage } from '../ui/language.ts'
import { useSchedules } from './known-schedules.ts'
import { nextRunLabel } from './next-run-label.ts'
import {
  changeForm,
  changeInstruction,
  changeTiming,
  discardForm,
  saveForm,
  type TaskForm,
  useTaskForm,
} from './open-form.ts'
import type { Repeat } from './schedule-fields.ts'
import { type Choice, ROUTINE, WhenFields } from './when-fields.tsx'
import { WorkerFields } from './worker-fields.tsx'

/**
 * The browser applies this limit to typing and pasting, not to a value set by code, so a longer
 * stored instruction is still shown whole.
 */
const LONGEST_INSTRUCTION = 2000

const TEXTS = {
  en: {
    what: 'What to do',
    example:
      'What should happen when it is due. e.g. Go through yesterday’s group messages and list what I need to follow up.',
    name: 'Name (optional)',
    unnamed: 'Left empty, the first line is used',
    when: 'When',
    cancel: 'Cancel',
    add: 'Add task',
    save: 'Save',
  },
  zh: {
    what: '做什么',
    example: '到点要做的事，写清楚就行。例如：把昨天的群消息过一遍，列出要我跟进的事。',
    name: '名称（可不填）',
    unnamed: '不填就用第一句话',
    when: '什么时候',
    cancel: '取消',
    add: '建好',
    save: '保存',
  },
}

/**
 * Leaves out "keep", which makes sense only for a task whose schedule the fields can't show.
 */
const REPEATS: Repeat[] = ['once', ...ROUTINE]

export function ScheduleForm({ form }: { form: TaskForm }) {
  const { id, title, instruction, timing } = form
  const language = useLanguage()
  const texts = TEXTS[language]
  const isSaving = useTaskForm((open) => open.isSaving)
  // Looks at the form as it was opened, not as it is now. Otherwise "keep" would vanish from the
  // choices as soon as the user tried another one, with no way back to the old schedule.
  const canKeep = useTaskForm(({ opened }) => opened?.timing.repeat === 'keep')
  const repeats: Choice[] = canKeep ? ['keep', ...REPEATS] : REPEATS
  // Undefined for a new task, and while the list isn't loaded; the text for the kept schedule is
  // then left out. That text is made as if the task were enabled, since a paused one would read
  // "Paused" instead of saying when it runs.
  const task = useSchedules(({ items }) => items?.find((other) => other.id === id))
  const what = useRef<HTMLTextAreaElement>(null)

  // The empty list of dependencies makes this run only when the form appears, so typing doesn't
  // move the caret. React has set the ref by then, which is why it can't be null here.
  useEffect(() => putCaret(what.current!), [])

  // The fields for who does the task and where are hidden while the instruction is a plain
  // reminder. They come and go as the user types, but hiding them doesn't clear what was chosen.
  return (
    <form
      aria-label={id === null ? texts.add : title}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page. The promise
        // of saveForm needs no handling here, as it reports a failed save in a toast.
        event.preventDefault()
        void saveForm()
      }}
      className="flex flex-col gap-4"
    >
      <TextArea
        ref={what}
        label={texts.what}
        placeholder={texts.example}
        rows={5}
        maxLength={LONGEST_INSTRUCTION}
        value={instruction}
        onChange={(event) => changeInstruction(event.target.value)}
      />
      <TextField
        label={texts.name}
        placeholder={texts.unnamed}
        maxLength={TASK_TITLE_CHARS}
        value={title}
        onChange={(event) => changeForm({ title: event.target.value })}
      />
      <fieldset>
        <legend className="mb-1.5 text-sm font-medium text-ink">{texts.when}</legend>
        <div className="flex flex-wrap gap-2">
          <WhenFields
            timing={timing}
            repeats={repeats}
            kept={task && nextRunLabel({ ...task, enabled: true }, new Date(), language)}
            onChange={changeTiming}
          />
        </div>
      </fieldset>
      {!isPlainReminder(instruction) && <WorkerFields form={form} task={task} language={language} />}
      <footer className="flex justify-end gap-2">
        <Button onClick={discardForm}>{texts.cancel}</Button>
        <Button type="submit" variant="primary" disabled={!instruction.trim()} busy={isSaving}>
          {id === null ? texts.add : texts.save}
        </Button>
      </footer>
    </form>
  )
}

// Edits a short text in the place where it is otherwise shown: a title, a name, a line of a list. Enter stores the text, and so does
// leaving the field; Escape drops what was typed. The field stays until the text is stored. If the user leaves the screen before,
// or Ombrel ends, the field begins with what was typed the next time.

import { type ComponentProps, useEffect, useRef, useState } from 'react'
import { OWN_ESCAPE } from '../ui/behaviour/own-escape.ts'
import { classes } from '../ui/classes.ts'
import { putCaret } from '../ui/fields/put-caret.ts'
import { type Edit, rememberEdits } from './unsaved-edits.ts'

const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<Edit>('ombrel.inlineEdits')

/** The fields whose text is being stored. If the user leaves the screen and comes back meanwhile, it must not be stored twice. */
const beingStored = new Set<string>()
const unsavedEdit = (id: string) => (beingStored.has(id) ? {} : unsavedEdits(id))

/** Whether the field with this `id` has a text that isn't stored. */
export const hasUnsavedText = (id: string) => unsavedEdit(id).text !== undefined

interface InlineFieldProps extends Pick<ComponentProps<'input'>, 'placeholder' | 'maxLength' | 'className'> {
  /** Names the text among all that are edited in this way. */
  id: string
  label: string
  /** The stored text. */
  text: string
  /** Stores the text, unless it is the same as before. If that fails, it tells the user and returns false. */
  onSave: (edit: Edit) => Promise<boolean>
  /** Called once the text is stored or dropped. By then, the user may have opened the field of another text. */
  onClose: () => void
  /** For names that are only given with Enter, because much changes with them. Leaving the field closes it. */
  needsEnter?: boolean
  /** Lets the user write several lines, with Shift and Enter. */
  isLong?: boolean
  /** Selects the text, so that what is typed replaces it. Only for what a careless click doesn't open. */
  selectsAll?: boolean
}

export function InlineField({
  id,
  label,
  text,
  onSave,
  onClose,
  needsEnter,
  isLong,
  selectsAll,
  className,
  ...input
}: InlineFieldProps) {
  const [begun] = useState<Edit>(() => ({ original: text, text, ...unsavedEdit(id) }))
  const [isSaving, setSaving] = useState(false)
  /** The text that could not be stored. It isn't sent again each time the user leaves the field. */
  const [refused, setRefused] = useState<string | null>(null)
  const field = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  // The field also loses the focus when it closes. That must neither store the text twice nor store what was dropped.
  const isDone = useRef(false)

  useEffect(() => {
    putCaret(field.current!)
    if (selectsAll) field.current!.select()
  }, [selectsAll])

  function type(typed: string) {
    if (typed === begun.original) forgetEdits(id)
    else keepEdits(id, { ...begun, text: typed })
  }

  function close() {
    isDone.current = true
    onClose()
  }

  async function save(typed: string) {
    if (isDone.current) return
    // Nothing is stored then: the text itself may have been changed elsewhere since.
    if (typed === begun.original) return close()
    isDone.current = true
    setSaving(true)
    beingStored.add(id)
    const isStored = await onSave({ ...begun, text: typed })
    beingStored.delete(id)
    setSaving(false)
    isDone.current = false
    if (!isStored) return setRefused(typed)
    // The user may have begun the next text.
    if (unsavedEdits(id).text === typed) forgetEdits(id)
    close()
  }

  function leave(typed: string) {
    if (needsEnter && !isDone.current) close()
    else if (typed !== refused) void save(typed)
  }

  const shared = {
    ...OWN_ESCAPE,
    ...input,
    ref: field,
    'aria-label': label,
    'aria-invalid': refused !== null || undefined,
    defaultValue: begun.text,
    readOnly: isSaving,
    onChange: (event) => type(event.target.value),
    onBlur: (event) => leave(event.target.value),
    onKeyDown(event) {
      if (event.key === 'Escape' && !isDone.current) {
        forgetEdits(id)
        close()
      } else if (event.key === 'Enter' && !(isLong && event.shiftKey)) void save(event.currentTarget.value)
      else return
      event.preventDefault()
    },
    // The field may lie in a row that has a menu of its own. In here, a right click is about the text.
    onContextMenu: (event) => event.stopPropagation(),
    className: classes(
      'w-full rounded-sm bg-card text-ink outline-2 outline-offset-0 outline-ink/45 aria-invalid:outline-danger',
      className,
    ),
  } satisfies ComponentProps<'input'> & ComponentProps<'textarea'>

  if (isLong) return <textarea {...shared} />
  return <input type="text" {...shared} />
}

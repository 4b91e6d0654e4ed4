import { type ComponentProps, useRef } from 'react'
import { OWN_ESCAPE } from '../behaviour/own-escape.ts'
import { classes } from '../classes.ts'

interface InlineFieldProps extends Omit<ComponentProps<'input'>, 'onKeyDown' | 'onBlur'> {
  label: string
  initial: string
  onCommit: (text: string) => void
  onCancel: () => void
}

/**
 * Replaces a short text, such as a title, while the user edits it. Enter or a click elsewhere keeps the change, Escape drops it.
 */
export function InlineField({ label, initial, onCommit, onCancel, className, ...input }: InlineFieldProps) {
  // After Enter or Escape the field is removed and loses the focus, which must not count as a second answer.
  const isDone = useRef(false)

  // If the user has changed nothing, nothing is stored: the text itself may have been changed elsewhere since.
  const before = useRef(initial)
  const keep = (text: string) => (text === before.current ? onCancel() : onCommit(text))

  function leave(act: () => void) {
    if (isDone.current) return
    isDone.current = true
    act()
  }
  return (
    <input
      type="text"
      {...input}
      {...OWN_ESCAPE}
      aria-label={label}
      defaultValue={initial}
      onBlur={({ currentTarget }) => leave(() => keep(currentTarget.value))}
      onKeyDown={(event) => {
        const { value } = event.currentTarget
        if (event.key === 'Enter') leave(() => keep(value))
        if (event.key !== 'Escape') return
        event.preventDefault()
        leave(onCancel)
      }}
      className={classes(
        'w-full rounded-sm border border-ink/45 bg-card text-ink outline-3 outline-ink/10',
        className,
      )}
    />
  )
}

import { type ComponentProps, useRef } from 'react'
import { classes } from '../classes.ts'

interface InlineFieldProps extends Omit<ComponentProps<'input'>, 'onKeyDown' | 'onBlur'> {
  label: string
  initial: string
  onCommit: (text: string) => void
  onCancel: () => void
}

/** Takes the place of a short text. Enter and a press elsewhere keep what was typed, Escape does not. */
export function InlineField({ label, initial, onCommit, onCancel, className, ...input }: InlineFieldProps) {
  // Each way out removes the field, which then loses the focus as well.
  const isDone = useRef(false)

  // Where nobody typed, the text may have become a better one meanwhile.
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
      aria-label={label}
      defaultValue={initial}
      onBlur={({ currentTarget }) => leave(() => keep(currentTarget.value))}
      onKeyDown={(event) => {
        const { value } = event.currentTarget
        if (event.key === 'Enter') leave(() => keep(value))
        if (event.key === 'Escape') leave(onCancel)
      }}
      className={classes(
        'w-full rounded-sm border border-ink/45 bg-card px-1 text-ink outline-3 outline-ink/10',
        className,
      )}
    />
  )
}

import { useRef } from 'react'
import { isSubmitEnter } from '../../ui/submit-enter.ts'

interface RenameFieldProps {
  title: string
  onCommit: (title: string) => void
  onCancel: () => void
}

/** Takes the title's place in its row. Enter and a press elsewhere keep what was typed, Escape does not. */
export function RenameField({ title, onCommit, onCancel }: RenameFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  // Each way out removes the field, which then loses the focus as well.
  const isDone = useRef(false)

  function leave(act: () => void) {
    if (isDone.current) return
    isDone.current = true
    act()
  }
  const commit = () => leave(() => onCommit(field.current!.value))

  return (
    <input
      ref={field}
      data-rename
      onFocus={() => field.current!.select()}
      aria-label={`New title of ${title}`}
      defaultValue={title}
      onBlur={commit}
      onKeyDown={(event) => {
        if (isSubmitEnter(event)) commit()
        if (event.key === 'Escape' && !event.nativeEvent.isComposing) leave(onCancel)
      }}
      className="-mx-1 w-full rounded-sm border border-ink/45 bg-card px-1 text-base font-medium text-ink outline-3 outline-ink/10"
    />
  )
}

import { useEffect, useRef } from 'react'

interface SpeakerNameProps {
  label: string
  isEditing: boolean
  onEdit: () => void
  onClose: () => void
  onRename: (name: string) => void
}

/** The name of a speaker in the transcript, which turns into a field when it is clicked. */
export function SpeakerName({ label, isEditing, onEdit, onClose, onRename }: SpeakerNameProps) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isEditing) field.current?.focus({ preventScroll: true })
  }, [isEditing])

  if (!isEditing) {
    return (
      <button
        type="button"
        title="Rename this speaker"
        onClick={onEdit}
        className="block max-w-full truncate rounded-sm text-sm leading-[inherit] font-semibold text-muted outline-offset-0 hover:text-ink"
      >
        {label}
      </button>
    )
  }
  return (
    <input
      ref={field}
      aria-label="Name of this speaker"
      placeholder="Who is this?"
      // The field is empty for "You" and "Others", which aren't names.
      defaultValue={['You', 'Others'].includes(label) ? '' : label}
      onKeyDown={(event) => {
        if (event.key === 'Escape') onClose()
        if (event.key !== 'Enter') return
        onClose()
        onRename(event.currentTarget.value)
      }}
      onBlur={onClose}
      className="-ml-1.5 block h-5.75 w-52 max-w-full rounded-sm border border-line bg-card px-1.5 text-sm font-semibold text-ink outline-none focus:border-ink/45"
    />
  )
}

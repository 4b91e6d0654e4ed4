import { useEffect, useRef } from 'react'
import { shownSpeaker } from '../../../../src/shared/meetings/display-speaker.ts'
import { useLanguage } from '../../../ui/language.ts'

const TEXTS = {
  en: { rename: 'Rename this speaker', field: 'Name of this speaker', placeholder: 'Who is this?' },
  zh: { rename: '给说话人改名', field: '说话人的名字', placeholder: '这是谁？' },
}

interface SpeakerNameProps {
  label: string
  isEditing: boolean
  onEdit: () => void
  onClose: () => void
  onRename: (name: string) => void
}

/** The name of a speaker in the transcript, which turns into a field when it is clicked. */
export function SpeakerName({ label, isEditing, onEdit, onClose, onRename }: SpeakerNameProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isEditing) field.current?.focus({ preventScroll: true })
  }, [isEditing])

  if (!isEditing) {
    return (
      <button
        type="button"
        title={texts.rename}
        onClick={onEdit}
        className="block max-w-full truncate rounded-sm text-sm leading-[inherit] font-semibold text-muted outline-offset-0 hover:text-ink"
      >
        {shownSpeaker(label, language)}
      </button>
    )
  }
  return (
    <input
      ref={field}
      aria-label={texts.field}
      placeholder={texts.placeholder}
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

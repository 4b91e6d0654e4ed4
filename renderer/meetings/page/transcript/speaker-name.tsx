import { shownSpeaker } from '../../../../src/shared/meetings/display-speaker.ts'
import { InlineField } from '../../../app/inline-field.tsx'
import { useLanguage } from '../../../ui/language.ts'
import { usePage } from '../page-state.ts'

const TEXTS = {
  en: { rename: 'Rename this speaker', field: 'Name of this speaker', placeholder: 'Who is this?' },
  zh: { rename: '给说话人改名', field: '说话人的名字', placeholder: '这是谁？' },
}

interface SpeakerNameProps {
  label: string
  isEditing: boolean
  onEdit: () => void
  onClose: () => void
  onRename: (name: string) => Promise<boolean>
}

/** The name of a speaker in the transcript, which turns into a field when it is clicked. */
export function SpeakerName({ label, isEditing, onEdit, onClose, onRename }: SpeakerNameProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const meetingId = usePage((page) => page.id)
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
    <InlineField
      id={`${meetingId} ${label}`}
      label={texts.field}
      placeholder={texts.placeholder}
      // The field is empty for "You" and "Others", which aren't names.
      text={['You', 'Others'].includes(label) ? '' : label}
      onSave={({ text }) => onRename(text)}
      onClose={onClose}
      needsEnter
      className="-ml-1.5 block h-5.75 w-52! max-w-full px-1.5 text-sm font-semibold"
    />
  )
}

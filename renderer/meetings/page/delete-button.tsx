/*
 * Shows the button that deletes the open meeting, after a question. Whether the question is open
 * belongs to the parent, while the meeting's id and the running deletion come from the page's
 * state. Confirming hands over to `deleteThisMeeting`, which finds the meeting itself, so no id is
 * passed from here.
 */
import { Trash2 } from 'lucide-react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { StopSharingChoice } from '../../sharing/stop-sharing-choice.tsx'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { ConfirmPopover } from '../../ui/overlays/confirm-popover.tsx'
import { DELETION_TEXTS } from '../deletion-texts.ts'
import { deleteThisMeeting } from './delete-meeting.ts'
import { usePage } from './page-state.ts'

interface QuestionProps {
  isAsking: boolean
  setAsking: (isAsking: boolean) => void
}

export function DeleteButton({ isAsking, setAsking }: QuestionProps) {
  const language = useLanguage()
  const texts = DELETION_TEXTS[language]
  const isDeleting = usePage((page) => page.isDeleting)
  const id = usePage((page) => page.id)

  // Closes the question after a refused deletion as well: `deleteThisMeeting` catches the error of
  // the core and shows it on the page or in a toast, so the `await` ends normally.
  async function confirm() {
    await deleteThisMeeting()
    setAsking(false)
  }

  return (
    <ConfirmPopover
      isOpen={isAsking}
      onOpenChange={setAsking}
      isBusy={isDeleting}
      trigger={
        <IconButton
          label={textIn(language, { en: 'Delete this meeting', zh: '删除这场会议' })}
          icon={<Trash2 size={15} />}
          pressed={isAsking}
          disabled={isDeleting}
        />
      }
      question={texts.question}
      consequence={texts.consequence}
      confirm={
        <Button variant="danger" icon={<Trash2 size={14} />} busy={isDeleting} onClick={() => void confirm()}>
          {isDeleting ? texts.deleting : texts.confirm}
        </Button>
      }
    >
      {id && <StopSharingChoice target={{ kind: 'meeting', id }} disabled={isDeleting} />}
    </ConfirmPopover>
  )
}

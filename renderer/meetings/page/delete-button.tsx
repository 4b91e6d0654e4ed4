import { Trash2 } from 'lucide-react'
import { StopSharingChoice } from '../../sharing/stop-sharing-choice.tsx'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { ConfirmPopover } from '../../ui/overlays/confirm-popover.tsx'
import { deleteThisMeeting } from './delete-meeting.ts'
import { usePage } from './page-state.ts'

interface QuestionProps {
  isAsking: boolean
  setAsking: (isAsking: boolean) => void
}

export function DeleteButton({ isAsking, setAsking }: QuestionProps) {
  const isDeleting = usePage((page) => page.isDeleting)
  const id = usePage((page) => page.id)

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
          label="Delete this meeting"
          icon={<Trash2 size={15} />}
          pressed={isAsking}
          disabled={isDeleting}
        />
      }
      question="Delete this meeting?"
      consequence="This removes its recording notes and transcript."
      confirm={
        <Button variant="danger" icon={<Trash2 size={14} />} busy={isDeleting} onClick={() => void confirm()}>
          {isDeleting ? 'Deleting…' : 'Delete'}
        </Button>
      }
    >
      {id && <StopSharingChoice target={{ kind: 'meeting', id }} disabled={isDeleting} />}
    </ConfirmPopover>
  )
}

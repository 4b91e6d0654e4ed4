import { Trash2 } from 'lucide-react'
import { StopSharingChoice } from '../../sharing/stop-sharing-choice.tsx'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { ConfirmPopover } from '../../ui/overlays/confirm-popover.tsx'
import { deleteThisMeeting } from './delete-meeting.ts'
import { usePage } from './page-state.ts'

const TEXTS = {
  en: {
    label: 'Delete this meeting',
    question: 'Delete this meeting?',
    consequence: 'This removes its recording notes and transcript.',
    confirm: 'Delete',
    deleting: 'Deleting…',
  },
  zh: {
    label: '删除这场会议',
    question: '删除这场会议？',
    consequence: '它的笔记、纪要和转写会一起删除。',
    confirm: '删除',
    deleting: '正在删除…',
  },
}

interface QuestionProps {
  isAsking: boolean
  setAsking: (isAsking: boolean) => void
}

export function DeleteButton({ isAsking, setAsking }: QuestionProps) {
  const texts = TEXTS[useLanguage()]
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
          label={texts.label}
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

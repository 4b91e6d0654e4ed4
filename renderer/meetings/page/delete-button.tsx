import { Trash2 } from 'lucide-react'
import { Popover } from 'radix-ui'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { deleteThisMeeting } from './delete-meeting.ts'
import { usePage } from './page-state.ts'

interface DeleteButtonProps {
  isAsking: boolean
  setAsking: (isAsking: boolean) => void
}

/** Asks before it deletes; a press elsewhere leaves the question open. */
export function DeleteButton({ isAsking, setAsking }: DeleteButtonProps) {
  const isDeleting = usePage((page) => page.isDeleting)

  async function confirm() {
    await deleteThisMeeting()
    setAsking(false)
  }

  return (
    <Popover.Root open={isAsking} onOpenChange={setAsking}>
      <Popover.Trigger asChild>
        <IconButton
          label="Delete this meeting"
          icon={<Trash2 size={15} />}
          pressed={isAsking}
          disabled={isDeleting}
        />
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          align="end"
          sideOffset={6}
          collisionPadding={12}
          aria-label="Delete this meeting?"
          onInteractOutside={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => {
            // A menu that was opened instead would lose the focus, and close again.
            if (document.activeElement !== document.body) event.preventDefault()
          }}
          className="no-drag z-menu w-76 animate-appear rounded-lg bg-card p-4 shadow-float outline-none"
        >
          <p className="font-semibold text-ink">Delete this meeting?</p>
          <p className="mt-1 text-muted">This removes its recording notes and transcript.</p>
          <div className="mt-4 flex justify-end gap-2">
            <Button disabled={isDeleting} onClick={() => setAsking(false)}>
              Cancel
            </Button>
            <Button
              variant="danger"
              icon={<Trash2 size={14} />}
              busy={isDeleting}
              onClick={() => void confirm()}
            >
              {isDeleting ? 'Deleting…' : 'Delete'}
            </Button>
          </div>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}

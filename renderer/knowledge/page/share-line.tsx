import { useState } from 'react'
import { countUnfolded } from '../../sharing/notes-form.ts'
import { personState } from '../../sharing/share-form.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { LinkButton } from '../../ui/link-button.tsx'
import { ConfirmPopover } from '../../ui/overlays/confirm-popover.tsx'
import { stopSharing, updateShare, usePageShare } from './share.ts'

const TONES = { good: 'success', muted: 'neutral', danger: 'danger' } as const

/** Further people are only listed in the dialog, so that the text of the page doesn't begin too far down. */
const MOST_SHOWN = 6

const openDialog = () => usePageShare.setState({ isDialogOpen: true })

/** Says with whom the page is shared, and lets the user change that. */
export function ShareLine() {
  const { share, isBusy } = usePageShare()
  if (!share || share.recipients.length === 0) return null
  const shown = share.people.slice(0, countUnfolded(share.people.length, MOST_SHOWN))
  const more = share.people.length - shown.length
  return (
    <section aria-label="Sharing" className="flex flex-wrap items-center gap-1.5 text-sm text-muted">
      <span>Shared with</span>
      {shown.map((person) => {
        const { text, tone } = personState(person)
        return (
          <Chip key={person.email} tone={TONES[tone]} title={text}>
            {person.email}
            <span className="sr-only">, {text}</span>
          </Chip>
        )
      })}
      {more > 0 && <LinkButton onClick={openDialog}>and {more} more</LinkButton>}
      <span className="flex flex-wrap items-center gap-x-1.5">
        <LinkButton onClick={openDialog}>Manage</LinkButton>
        <span aria-hidden>·</span>
        <LinkButton disabled={isBusy} onClick={() => void updateShare()}>
          Update shared copy
        </LinkButton>
        <span aria-hidden>·</span>
        <StopSharing isBusy={isBusy} />
      </span>
    </section>
  )
}

function StopSharing({ isBusy }: { isBusy: boolean }) {
  const [isAsking, setAsking] = useState(false)
  async function confirm() {
    await stopSharing()
    setAsking(false)
  }
  return (
    <ConfirmPopover
      isOpen={isAsking}
      onOpenChange={setAsking}
      isBusy={isBusy}
      trigger={<LinkButton disabled={isBusy}>Stop sharing</LinkButton>}
      question="Stop sharing this page?"
      consequence="The links that people have got stop working."
      confirm={
        <Button variant="danger" busy={isBusy} onClick={() => void confirm()}>
          {isBusy ? 'Stopping…' : 'Stop sharing'}
        </Button>
      }
    />
  )
}

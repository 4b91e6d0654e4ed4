import { RefreshCw } from 'lucide-react'
import { Button } from '../../../ui/button.tsx'
import { ConfirmPopover } from '../../../ui/overlays/confirm-popover.tsx'
import { usePage } from '../page-state.ts'
import { canRegenerate, regenerateSummary } from './request-summary.ts'

interface QuestionProps {
  isAsking: boolean
  setAsking: (isAsking: boolean) => void
}

/** Has the summary written again. Asks first if there is a summary that would be replaced. */
export function RegenerateButton({ isAsking, setAsking }: QuestionProps) {
  const mayRegenerate = usePage(canRegenerate)
  const hasSummary = usePage(({ meeting }) => Boolean(meeting?.summary))
  const isEdited = usePage(({ meeting }) => meeting?.summaryEdited === true)

  function regenerate() {
    setAsking(false)
    void regenerateSummary()
  }

  return (
    <ConfirmPopover
      isOpen={isAsking}
      onOpenChange={(isOpen) => (isOpen && !hasSummary ? regenerate() : setAsking(isOpen))}
      trigger={
        <Button
          icon={<RefreshCw size={14} />}
          disabled={!mayRegenerate}
          title="Regenerate the summary from the transcript"
        >
          Regenerate
        </Button>
      }
      question="Replace summary?"
      consequence={
        isEdited
          ? 'The current summary is replaced, and what you changed in it is lost.'
          : 'The current summary is replaced.'
      }
      confirm={
        <Button variant="danger" disabled={!mayRegenerate} onClick={regenerate}>
          Replace
        </Button>
      }
    />
  )
}

import { RefreshCw } from 'lucide-react'
import { Button } from '../../../ui/button.tsx'
import { useLanguage } from '../../../ui/language.ts'
import { ConfirmPopover } from '../../../ui/overlays/confirm-popover.tsx'
import { usePage } from '../page-state.ts'
import { canRegenerate, regenerateSummary } from './request-summary.ts'

const TEXTS = {
  en: {
    regenerate: 'Regenerate',
    more: 'Regenerate the summary from the transcript',
    question: 'Replace summary?',
    consequence: 'The current summary is replaced.',
    losesEdits: 'The current summary is replaced, and what you changed in it is lost.',
    replace: 'Replace',
  },
  zh: {
    regenerate: '重写纪要',
    more: '根据转写重新写一份纪要',
    question: '替换纪要？',
    consequence: '现在的纪要会被替换。',
    losesEdits: '现在的纪要会被替换，你在里面改过的内容也会丢失。',
    replace: '替换',
  },
}

interface QuestionProps {
  isAsking: boolean
  setAsking: (isAsking: boolean) => void
}

/** Has the summary written again. Asks first if there is a summary that would be replaced. */
export function RegenerateButton({ isAsking, setAsking }: QuestionProps) {
  const texts = TEXTS[useLanguage()]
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
        <Button icon={<RefreshCw size={14} />} disabled={!mayRegenerate} title={texts.more}>
          {texts.regenerate}
        </Button>
      }
      question={texts.question}
      consequence={isEdited ? texts.losesEdits : texts.consequence}
      confirm={
        <Button variant="danger" disabled={!mayRegenerate} onClick={regenerate}>
          {texts.replace}
        </Button>
      }
    />
  )
}

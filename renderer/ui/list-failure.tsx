import { useId } from 'react'
import { Button } from './button.tsx'

interface ListFailureProps {
  /** Says which list could not be loaded. */
  text: string
  retry?: string
  onRetry: () => Promise<void>
}

/** Shown instead of a list that could not be loaded. */
export function ListFailure({ text, retry = 'Retry', onRetry }: ListFailureProps) {
  const sentence = useId()
  return (
    <div className="flex items-center gap-3 py-2 text-muted">
      <p id={sentence}>{text}</p>
      <Button size="sm" aria-describedby={sentence} onClick={() => void onRetry()}>
        {retry}
      </Button>
    </div>
  )
}

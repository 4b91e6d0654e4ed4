import { useId } from 'react'
import { textIn } from '../../src/shared/interface-language.ts'
import { Button } from './button.tsx'
import { useLanguage } from './language.ts'

interface ListFailureProps {
  /** Says which list could not be loaded. */
  text: string
  retry?: string
  onRetry: () => Promise<void>
}

/** Shown instead of a list that could not be loaded. */
export function ListFailure({ text, retry, onRetry }: ListFailureProps) {
  const language = useLanguage()
  const sentence = useId()
  return (
    <div className="flex items-center gap-3 py-2 text-muted">
      <p id={sentence}>{text}</p>
      <Button size="sm" aria-describedby={sentence} onClick={() => void onRetry()}>
        {retry ?? textIn(language, { en: 'Retry', zh: '重试' })}
      </Button>
    </div>
  )
}

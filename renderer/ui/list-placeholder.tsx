// Takes the place of a list while it loads, and offers to try again when that has failed.

import { textIn } from '../../src/shared/interface-language.ts'
import { useLanguage } from './language.ts'
import { ListFailure } from './list-failure.tsx'

interface ListPlaceholderProps {
  hasFailed: boolean
  onRetry: () => Promise<void>
  /** Replaces "Loading…". */
  loading?: string
  failed: string
  retry?: string
}

export function ListPlaceholder({ hasFailed, onRetry, loading, failed, retry }: ListPlaceholderProps) {
  const language = useLanguage()
  if (hasFailed) return <ListFailure text={failed} retry={retry} onRetry={onRetry} />
  return (
    <p className="animate-late py-2 text-muted">
      {loading ?? textIn(language, { en: 'Loading…', zh: '加载中…' })}
    </p>
  )
}

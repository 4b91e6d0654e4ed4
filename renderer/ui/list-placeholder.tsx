// Takes the place of a list while it loads, and offers to try again when that has failed.

import { ListFailure } from './list-failure.tsx'

interface ListPlaceholderProps {
  hasFailed: boolean
  onRetry: () => Promise<void>
  loading: string
  failed: string
  retry: string
}

export function ListPlaceholder({ hasFailed, onRetry, loading, failed, retry }: ListPlaceholderProps) {
  if (hasFailed) return <ListFailure text={failed} retry={retry} onRetry={onRetry} />
  return <p className="animate-late py-2 text-muted">{loading}</p>
}

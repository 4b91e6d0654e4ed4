// Takes the place of a list while it loads, and offers to try again when that has failed.

import { Button } from './button.tsx'

interface ListPlaceholderProps {
  hasFailed: boolean
  onRetry: () => Promise<void>
  loading: string
  failed: string
  retry: string
}

export function ListPlaceholder({ hasFailed, onRetry, loading, failed, retry }: ListPlaceholderProps) {
  if (!hasFailed) return <p className="animate-late text-muted">{loading}</p>
  return (
    <div className="flex items-center gap-3 text-muted">
      <p>{failed}</p>
      <Button size="sm" onClick={() => void onRetry()}>
        {retry}
      </Button>
    </div>
  )
}

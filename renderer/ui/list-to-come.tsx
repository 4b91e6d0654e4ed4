// Stands in the place of a list that has not come yet, or did not come.

import { Button } from './button.tsx'

interface ListToComeProps {
  hasFailed: boolean
  onRetry: () => Promise<void>
  loading: string
  failed: string
  retry: string
}

export function ListToCome({ hasFailed, onRetry, loading, failed, retry }: ListToComeProps) {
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

import { Button } from '../ui/button.tsx'

/** Shown instead of a list that could not be loaded. */
export function Failure({ what, onRetry }: { what: string; onRetry: () => Promise<void> }) {
  return (
    <div className="flex items-center gap-3 py-2 text-muted">
      <p>Couldn't load your {what}.</p>
      <Button size="sm" aria-label={`Retry loading your ${what}`} onClick={() => void onRetry()}>
        Retry
      </Button>
    </div>
  )
}

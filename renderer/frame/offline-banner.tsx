import { useServiceProblem } from '../app/service-problem.ts'
import { useApp } from '../app/store.ts'
import { useServiceRestart } from '../app/use-service-restart.ts'
import { Button } from '../ui/button.tsx'

/** Shown above the view while the local service doesn't respond. */
export function OfflineBanner() {
  const problem = useServiceProblem()
  const isStarting = useApp((app) => app.localService.isStarting)
  const { restart, isRestarting, failure, label } = useServiceRestart()
  return (
    <div className="flex items-center justify-end gap-2.5 rounded-lg bg-accent/10 py-1.5 pr-1.5 pl-3.5 max-sm:flex-wrap">
      <span className="size-1.5 shrink-0 animate-breathe rounded-full bg-accent" />
      <p role="status" className="min-w-0 flex-1 text-sm text-ink max-sm:basis-4/5 max-sm:py-1">
        {failure ?? problem}
      </p>
      {/* While the local service is starting, restarting it would only make the user wait longer. */}
      {(isRestarting || !isStarting) && (
        <Button size="sm" busy={isRestarting} onClick={restart}>
          {label}
        </Button>
      )}
    </div>
  )
}

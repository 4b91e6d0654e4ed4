/*
 * Shows the stored reason for a failed start, and draws nothing when there is none.
 */
import { usePopover } from './popover-state.ts'

/** Why the recording did not start. */
export function StartError() {
  const startError = usePopover((popover) => popover.startError)
  if (!startError) return null
  return (
    <p role="alert" className="mt-2 text-center text-balance text-accent">
      {startError}
    </p>
  )
}

import { usePopover } from './popover-state.ts'

/** Says why the recording did not start, or why recording is impossible at the moment. */
export function StartError() {
  const text = usePopover(({ problem, startError }) => startError ?? problem)
  if (!text) return null
  return (
    <p role="alert" className="mt-2 text-center text-balance text-accent">
      {text}
    </p>
  )
}

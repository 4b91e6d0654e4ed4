// Whatever starts a recording from the main window: when it can, and why it did not.

import { isStartCancelled } from '../../../src/shared/meetings/start-failure.ts'
import { serviceProblem } from '../../../src/shared/service-state.ts'
import { startErrorText } from '../error-text.ts'
import { useApp } from '../store.ts'

/** Of a button that starts a recording; `title` says what it does while it can. */
export function useStartButton(title: string): { title: string; disabled: boolean } {
  const problem = useApp((app) => serviceProblem(app.daemon))
  return { title: problem ?? title, disabled: problem !== null }
}

/**
 * Why a recording did not start. Null when the user called it off, and when the local service is away: the window says
 * that by itself, for as long as it is true.
 */
export async function startProblem(error: unknown): Promise<string | null> {
  if (isStartCancelled(error)) return null
  await useApp
    .getState()
    .refreshConnection()
    .catch(() => {})
  return useApp.getState().daemon.reachable ? startErrorText(error) : null
}

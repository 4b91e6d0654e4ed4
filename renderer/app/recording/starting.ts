// For the buttons of the main window that start a recording: whether they can be pressed, and what to say when the start fails.

import { isStartCancelled } from '../../../src/shared/meetings/start-cancelled.ts'
import { ipcReason } from '../error-text.ts'
import { useServiceProblem } from '../service-problem.ts'
import { useApp } from '../store.ts'

/** Returns a button's `title` as it is, or the problem of the local service, which also disables the button. */
export function useStartButton(title: string): { title: string; disabled: boolean } {
  const problem = useServiceProblem()
  return { title: problem ?? title, disabled: problem !== null }
}

/**
 * Returns why a recording did not start. Null when the user cancelled it, and when the local service can't be reached, because
 * the main window shows a banner about that.
 */
export async function startProblem(error: unknown): Promise<string | null> {
  if (isStartCancelled(error)) return null
  await useApp
    .getState()
    .refreshConnection()
    .catch(() => {})
  return useApp.getState().localService.reachable ? ipcReason(error) : null
}

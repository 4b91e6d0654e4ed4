import type { Schedule } from '../contract/bot-schedules.ts'

/**
 * Whether coding agents carry out a task in a folder. Only the user may decide that, so it is never so for a task that the
 * assistant has written by itself.
 */
export function worksInFolder({ origin, runner, workspaceId }: Schedule): boolean {
  if (origin === 'model' || runner === 'ombrel') return false
  return runner !== undefined || workspaceId !== undefined
}

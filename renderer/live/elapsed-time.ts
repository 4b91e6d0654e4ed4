import { momentLabel } from '../../src/shared/meetings/moments.ts'

/** Returns how long a meeting has been running: "04:07". */
export function elapsedTime(startedAt: string | undefined, now: number): string {
  return momentLabel(Math.max(0, Math.round((now - Date.parse(startedAt ?? '')) / 1000)) || 0)
}

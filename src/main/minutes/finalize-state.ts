/*
 * Counts overlapping runs, so each begin needs its end.
 */
import { noteRunningWork } from '../foundation/running-work.ts'

let running = 0

export function beginFinalize(): void {
  running += 1
  noteRunningWork({ isFinalizing: true })
}

export function endFinalize(): void {
  // An unmatched end leaves 0, not -1.
  running = Math.max(0, running - 1)
  noteRunningWork({ isFinalizing: running > 0 })
}

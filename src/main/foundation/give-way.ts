import { setImmediate } from 'node:timers/promises'

const TURN_MS = 10

/**
 * For walks over thousands of files. Reading them synchronously is many times faster than through the thread pool, but
 * nothing else runs meanwhile: called between two files, the answer lets the others run when the walk had its turn.
 */
export function givingWay(): () => Promise<void> {
  let turnBegan = performance.now()
  return async () => {
    if (performance.now() - turnBegan < TURN_MS) return
    await setImmediate()
    turnBegan = performance.now()
  }
}

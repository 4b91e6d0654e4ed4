import { setImmediate } from 'node:timers/promises'

const TURN_MS = 10

/**
 * For loops that read thousands of files synchronously, which is many times faster than asynchronous reads but blocks
 * everything else. Returns a function to await between two files: whenever the loop has run for 10 ms, it lets other
 * work run.
 */
export function givingWay(): () => Promise<void> {
  let turnBegan = performance.now()
  return async () => {
    if (performance.now() - turnBegan < TURN_MS) return
    await setImmediate()
    turnBegan = performance.now()
  }
}

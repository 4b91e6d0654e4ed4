import { setImmediate } from 'node:timers'

const TURN_MS = 5

/** When the current turn of the event loop began, for the loops below. Null between two turns. */
let turnBegan: number | null = null
/** The loops that wait for a turn. */
const waiting: (() => void)[] = []

/**
 * For loops that read thousands of files synchronously, which is many times faster than asynchronous reads but blocks
 * everything else. Returns a function to await between two files: whenever such loops have run for 5 ms, they let other
 * work run. All loops together have these 5 ms, since a question to the assistant starts five of them at once.
 */
export function givingWay(): () => Promise<void> {
  beginTurn()
  return async () => {
    if (performance.now() - beginTurn() >= TURN_MS)
      await new Promise<void>((resolve) => waiting.push(resolve))
  }
}

function beginTurn(): number {
  if (turnBegan === null) {
    turnBegan = performance.now()
    setImmediate(endTurn)
  }
  return turnBegan
}

/** Lets a single loop go on: the others would run before any other work. */
function endTurn(): void {
  turnBegan = null
  const next = waiting.shift()
  if (!next) return
  beginTurn()
  next()
}

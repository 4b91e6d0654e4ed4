import { createHook } from 'node:async_hooks'

interface Interrupted {
  work(): Promise<unknown>
  interrupt(): unknown
  /** Checks what has to be true after each interruption. */
  check(): unknown
}

/** Repeats some work and interrupts it one moment later each time, until the work ends before the interruption. */
export async function atEachMoment({ work, interrupt, check }: Interrupted): Promise<void> {
  for (let moment = 1; ; moment++) {
    let interrupting: unknown
    const isReached = await hasReached(moment, work, () => {
      interrupting = interrupt()
    })
    if (!isReached) return
    await interrupting
    await check()
  }
}

/** Steps that follow directly on others. Nothing, such as a click, can happen between them, so they aren't counted as moments. */
const UNINTERRUPTED = ['PROMISE', 'TickObject', 'Microtask']

async function hasReached(moment: number, work: () => Promise<unknown>, then: () => void): Promise<boolean> {
  const awaited = new Set<number>()
  let moments = 0
  const hook = createHook({
    init: (id, type) => void (UNINTERRUPTED.includes(type) || awaited.add(id)),
    before: (id) => void (awaited.has(id) && ++moments === moment && queueMicrotask(then)),
  }).enable()
  await work()
  hook.disable()
  return moments >= moment
}

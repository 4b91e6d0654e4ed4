import { createHook } from 'node:async_hooks'

interface Interrupted {
  work(): Promise<unknown>
  interrupt(): unknown
  /** What has to hold each time. */
  check(): unknown
}

/** Does some work again and again, and interrupts it each time a moment later, until it has ended by then. */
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

/** Nothing can come between these and what they follow: a click arrives before or after both. */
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

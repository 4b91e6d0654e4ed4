/** Does something, and tells how to take it back. */
export type Step = (act: () => void, takeBack: () => void) => void

/** Takes back what was done when a later step fails, the last first, and fails then. */
export function allOrNothing(work: (step: Step) => void): void {
  const done: (() => void)[] = []
  try {
    work((act, takeBack) => {
      act()
      done.push(takeBack)
    })
  } catch (error) {
    for (const takeBack of done.toReversed()) {
      try {
        takeBack()
      } catch (failure) {
        console.error('[userSpace] a step could not be taken back; the next start mends it:', failure)
      }
    }
    throw error
  }
}

/** Does something, and remembers how to undo it. */
export type Step = (act: () => void, takeBack: () => void) => void

/**
 * Runs `work`, which consists of steps. When a step fails, undoes all earlier ones, beginning with the last, and throws
 * the error.
 */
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

// Knows whether the local service is being started, so that callers can wait for it instead of reporting it as offline.

const underWay = new Set<Promise<unknown>>()

/** Runs `start`, which starts the local service. Meanwhile `waitForServiceStart` waits for it. */
export async function runServiceStart(start: () => Promise<void>): Promise<void> {
  const starting = start()
  underWay.add(starting)
  try {
    await starting
  } finally {
    underWay.delete(starting)
  }
}

/**
 * Waits until the local service has been started, or until that has failed. Returns false at once when nothing is
 * starting it.
 */
export async function waitForServiceStart(): Promise<boolean> {
  if (underWay.size === 0) return false
  await Promise.allSettled(underWay)
  return true
}

// Whoever needs the local service while it is being started waits for it, instead of calling it offline.

const underWay = new Set<Promise<unknown>>()

export async function bringUp(start: () => Promise<void>): Promise<void> {
  const starting = start()
  underWay.add(starting)
  try {
    await starting
  } finally {
    underWay.delete(starting)
  }
}

/** Answers once the service was started, or could not be; false at once when nobody is starting it. */
export async function serviceComesUp(): Promise<boolean> {
  if (underWay.size === 0) return false
  await Promise.allSettled(underWay)
  return true
}

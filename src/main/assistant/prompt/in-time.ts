/**
 * What `gather` answers within so many milliseconds. An answer without it is better than none, so a failure or a late one
 * gives `otherwise`.
 */
export async function inTime<Found>(
  ms: number,
  gather: () => Promise<Found>,
  otherwise: Found,
): Promise<Found> {
  const { promise: tooLate, resolve } = Promise.withResolvers<Found>()
  const timer = setTimeout(() => resolve(otherwise), ms)
  try {
    return await Promise.race([gather(), tooLate])
  } catch (error) {
    console.warn('[bot] a part of the prompt is left out:', error)
    return otherwise
  } finally {
    clearTimeout(timer)
  }
}

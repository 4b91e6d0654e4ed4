const last = new Map<string, Promise<unknown>>()

/**
 * Runs tasks with the same name one after the other, in the order of the calls. Requests that are sent at the same time
 * could overtake each other.
 */
export function inTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const earlier = last.get(name) ?? Promise.resolve()
  const turn = earlier.then(work)
  const end = turn.then(
    () => {},
    () => {},
  )
  last.set(name, end)
  end.then(() => {
    if (last.get(name) === end) last.delete(name)
  })
  return turn
}

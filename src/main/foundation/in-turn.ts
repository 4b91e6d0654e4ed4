const last = new Map<string, Promise<unknown>>()

/** Does one work after the other of those with the same name: two that are on their way together can change places. */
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

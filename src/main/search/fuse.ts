const RRF_K = 60

/** What a place in a ranking is worth, from 0 for the first. */
export function placeValue(place: number): number {
  return 1 / (RRF_K + place + 1)
}

/** One score out of several rankings: what stands high in any of them gets a high one. */
export function fuse<Item>(rankings: Iterable<Item>[]): Map<Item, number> {
  const scores = new Map<Item, number>()
  for (const ranking of rankings) {
    for (const [place, item] of [...ranking].entries()) {
      scores.set(item, (scores.get(item) ?? 0) + placeValue(place))
    }
  }
  return scores
}

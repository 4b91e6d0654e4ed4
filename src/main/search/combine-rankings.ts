// Combines several rankings into one by reciprocal rank fusion.

/** The usual constant of this method. With a larger one, the first places count less. */
const RRF_K = 60

/** Returns what a place in a ranking adds to the score. The first place is 0. */
export function placeValue(place: number): number {
  return 1 / (RRF_K + place + 1)
}

/** Returns a score for each item. An item gets a high score when it has a high place in any of the rankings. */
export function combineRankings<Item>(rankings: Iterable<Item>[]): Map<Item, number> {
  const scores = new Map<Item, number>()
  for (const ranking of rankings) {
    for (const [place, item] of [...ranking].entries()) {
      scores.set(item, (scores.get(item) ?? 0) + placeValue(place))
    }
  }
  return scores
}

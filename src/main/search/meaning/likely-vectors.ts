// Finds the vectors that may be near to a question, by a single bit of each of their numbers. So hundreds of thousands fit
// into memory and are looked through in an instant. Which of the likely ones are the nearest, only the whole vectors tell.

/**
 * One bit for each number, 1 where it is larger than in the `common` vector. A model gives all texts much the same direction:
 * without it, most bits would be the same for all.
 */
export function signsOf(vector: Float32Array, common: Float32Array): Uint8Array {
  const signs = new Uint8Array(vector.length / 8)
  for (let byte = 0; byte < signs.length; byte++) {
    let bits = 0
    for (let bit = 0; bit < 8; bit++) if (vector[8 * byte + bit]! > common[8 * byte + bit]!) bits |= 1 << bit
    signs[byte] = bits
  }
  return signs
}

export interface LikelyVector<Group> {
  group: Group
  /** Its place among the vectors of the group. */
  place: number
  /** Of use only for comparing two of them. */
  likeness: number
}

/** The `count` vectors that are most likely to be near, in any order. Those of a group lie one after the other in its signs. */
export function likelyVectors<Group extends { signs: Uint8Array }>(
  question: Float32Array,
  common: Float32Array,
  groups: Iterable<Group>,
  count: number,
): LikelyVector<Group>[] {
  const worth = worthOfBytes(question.map((value, at) => value - common[at]!))
  const size = question.length / 8
  const likely: LikelyVector<Group>[] = []
  let least = Number.NEGATIVE_INFINITY
  const keepBest = () => {
    likely.sort((one, other) => other.likeness - one.likeness)
    likely.length = Math.min(count, likely.length)
  }
  for (const group of groups) {
    const { signs } = group
    for (let start = 0; start < signs.length; start += size) {
      // Two sums run side by side in the processor, which one sum can't.
      let even = 0
      let odd = 0
      for (let at = 0; at < size; at += 2) {
        even += worth[(at << 8) | signs[start + at]!]!
        odd += worth[((at + 1) << 8) | signs[start + at + 1]!]!
      }
      const likeness = even + odd
      if (likeness <= least) continue
      likely.push({ group, place: start / size, likeness })
      if (likely.length < 2 * count) continue
      keepBest()
      least = likely.at(-1)!.likeness
    }
  }
  keepBest()
  return likely
}

/** What each value of each byte of signs adds to the likeness: the numbers of the question with these signs. */
function worthOfBytes(question: Float32Array): Float32Array {
  const worth = new Float32Array(question.length * 32)
  for (let at = 0; at < worth.length; at++) {
    const first = (at >> 8) * 8
    for (let bit = 0; bit < 8; bit++) {
      worth[at]! += at & (1 << bit) ? question[first + bit]! : -question[first + bit]!
    }
  }
  return worth
}

// Finds the vectors that are probably similar to that of a question. Only one bit of each number is compared, so hundreds of
// thousands of vectors fit into memory and are searched in an instant. The caller then compares the whole vectors that are
// left.

/**
 * Returns one bit for each number of a vector: 1 if it is larger than the number in the `common` vector. All vectors of a model
 * have similar directions, so without `common` most bits would be the same in all of them.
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
  /** The position of the vector in its group. */
  place: number
  /** The larger, the more similar. Can only be compared with other results of the same call. */
  likeness: number
}

/**
 * Returns the `count` vectors that are most likely to be similar. `signs` has the signs of all vectors of a group, one after
 * the other.
 */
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
      // The processor can calculate two sums at the same time, which is faster than a single one.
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

/**
 * Returns what each possible value of each byte adds to the likeness. A number of the question counts as negative where its bit
 * is 0.
 */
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

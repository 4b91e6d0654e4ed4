/**
 * How well a title matches what was typed, both in small letters; 0 when it doesn't. Titles that contain it as it
 * stands come first, then those with its characters in order, best in runs and at the beginnings of words.
 */
export function fuzzyScore(title: string, typed: string): number {
  const at = title.indexOf(typed)
  if (at >= 0) return 1000 - 2 * at - title.length / 50

  let score = 100
  let last = -1
  for (const character of typed) {
    const next = title.indexOf(character, last + 1)
    if (next < 0) return 0
    if (last >= 0 && next === last + 1) score += 8
    else if (next === 0 || /[\s\-_/(]/.test(title[next - 1]!)) score += 6
    else score -= 1
    // The second half of a surrogate pair belongs to its character.
    last = next + character.length - 1
  }
  return score - title.length / 50
}

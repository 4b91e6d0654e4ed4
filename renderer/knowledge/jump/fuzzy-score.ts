/**
 * Returns how well a title matches what was typed, both in small letters; 0 if it doesn't. Titles that contain the typed text as it
 * is score highest. Others must contain its characters in the same order, and score more if these follow each other or begin words.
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
    // Characters such as emoji have a length of 2.
    last = next + character.length - 1
  }
  return score - title.length / 50
}

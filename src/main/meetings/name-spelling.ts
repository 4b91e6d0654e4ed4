import { escapeRe, WORD_CHARACTER } from '../../shared/text.ts'

/** Share of a name's letters that may differ between two spellings of it. */
const MOST_DIFFERENT = 0.34

/** Whether two names are spellings of one, rather than the names of two people. */
export function isSpellingFix(one: string, other: string): boolean {
  const [a, b] = [bare(one), bare(other)]
  if (!a || !b || a === b) return a === b
  if (a.includes(b) || b.includes(a)) return true
  return editDistance(a, b) <= Math.max(1, Math.floor(Math.max(a.length, b.length) * MOST_DIFFERENT))
}

function bare(name: string): string {
  return name.toLowerCase().replace(/[\s._'’-]/g, '')
}

/** How many letters must be added, removed or replaced to turn one text into the other. */
function editDistance(from: string, to: string): number {
  let distances = Array.from({ length: to.length + 1 }, (_, at) => at)
  for (let row = 1; row <= from.length; row++) {
    const next = [row]
    for (let column = 1; column <= to.length; column++) {
      const replaced = distances[column - 1]! + (from[row - 1] === to[column - 1] ? 0 : 1)
      next.push(Math.min(replaced, distances[column]! + 1, next[column - 1]! + 1))
    }
    distances = next
  }
  return distances[to.length]!
}

/**
 * Replaces a name wherever it stands by itself: "Ann" in "Ann's plan", not in "Annual". Where the new name stands
 * already it stays: "Ann Lee" must not become "Ann Lee Lee".
 */
export function replaceName(text: string, from: string, to: string): string {
  if (!text.includes(from)) return text
  // At one place both may begin: then the longer one is meant.
  const [longer, shorter] = from.length > to.length ? [from, to] : [to, from]
  const either = `${escapeRe(longer)}|${escapeRe(shorter)}`
  const name = new RegExp(`(?<!${WORD_CHARACTER})(?:${either})(?!${WORD_CHARACTER})`, 'gv')
  return text.replace(name, () => to)
}

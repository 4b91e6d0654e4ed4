/**
 * Merges two changed versions of the same text, such as those of two windows. Where both have changed the same lines, both
 * versions stay, since it is easier to delete a line than to write it again. `mine` comes first: its author may still be writing.
 */
export function mergeTexts(before: string, mine: string, theirs: string): string {
  if (mine === theirs) return mine
  const lines = before.split('\n')
  const merged: string[][] = []
  let copied = 0
  for (const part of changedParts(changesIn(lines, mine), changesIn(lines, theirs))) {
    const [one, other] = part.sides.map((changes) => apply(changes, lines, part)) as [string[], string[]]
    const isSame = part.sides.every(({ length }) => length > 0) && one.join('\n') === other.join('\n')
    merged.push(lines.slice(copied, part.start), one, isSame ? [] : other)
    copied = part.end
  }
  return [...merged, lines.slice(copied)].flat().join('\n')
}

/**
 * Merges a changed text with `now`, the text that is stored by now. `known` are the earlier texts that the change may be based
 * on, the likeliest first.
 */
export function joinText(known: readonly string[], text: string, now: string): string {
  // If `now` is empty, the file perhaps couldn't be read. Then it is better that deleted lines come back than that all are lost.
  return now === '' || known.includes(now) ? text : mergeTexts(known[0] ?? '', text, now)
}

interface Span {
  start: number
  end: number
}

/** A change replaces the lines of the span with `lines`. */
interface Change extends Span {
  lines: string[]
}

interface Part extends Span {
  sides: [Change[], Change[]]
}

/** Groups the changes of both sides. Those that concern the same lines, or insert at the same place, are in one part. */
function changedParts(...sides: [Change[], Change[]]): Part[] {
  const parts: Part[] = []
  const changes = sides.flatMap((those, side) => those.map((change) => ({ side, change })))
  changes.sort(({ change: a }, { change: b }) => a.start - b.start || a.end - b.end)
  for (const { side, change } of changes) {
    let part = parts.at(-1)
    const isSamePlace = part?.start === change.start && part.end === change.end
    if (!part || (change.start >= part.end && !isSamePlace)) {
      part = { start: change.start, end: change.end, sides: [[], []] }
      parts.push(part)
    }
    part.end = Math.max(part.end, change.end)
    part.sides[side]!.push(change)
  }
  return parts
}

/** The lines of a part after the changes of one side; none if this side hasn't changed it. */
function apply(changes: Change[], before: string[], part: Span): string[] {
  if (changes.length === 0) return []
  const after: string[][] = []
  let copied = part.start
  for (const { start, end, lines } of changes) {
    after.push(before.slice(copied, start), lines)
    copied = end
  }
  return [...after, before.slice(copied, part.end)].flat()
}

/** The changes from `before` to `text`: what is different between the lines that both have exactly once. */
export function changesIn(before: string[], text: string): Change[] {
  const after = text.split('\n')
  const changes: Change[] = []
  let [at, atAfter] = [0, 0]
  for (const [next, nextAfter] of [...commonLines(before, after), [before.length, after.length] as const]) {
    let [start, startAfter, end, endAfter] = [at, atAfter, next, nextAfter]
    while (start < end && startAfter < endAfter && before[start] === after[startAfter]) {
      start++
      startAfter++
    }
    while (start < end && startAfter < endAfter && before[end - 1] === after[endAfter - 1]) {
      end--
      endAfter--
    }
    const isChanged = start < end || startAfter < endAfter
    if (isChanged) changes.push({ start, end, lines: after.slice(startAfter, endAfter) })
    at = next + 1
    atAfter = nextAfter + 1
  }
  return changes
}

interface Pair {
  places: readonly [before: number, after: number]
  previous: Pair | undefined
}

/** The places of the lines that both texts have exactly once: as many of them as are in the same order in both. */
function commonLines(before: string[], after: string[]): Pair['places'][] {
  const placesAfter = singleLines(after)
  /** For each length, the last pair of the row of this length that ends earliest in `after`. */
  const rows: Pair[] = []
  for (const [line, place] of singleLines(before)) {
    const placeAfter = placesAfter.get(line)
    if (placeAfter === undefined) continue
    let [low, high] = [0, rows.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (rows[middle]!.places[1] < placeAfter) low = middle + 1
      else high = middle
    }
    rows[low] = { places: [place, placeAfter], previous: rows[low - 1] }
  }
  const found: Pair['places'][] = []
  for (let pair = rows.at(-1); pair; pair = pair.previous) found.push(pair.places)
  return found.reverse()
}

/** The lines that a text contains exactly once, with their places. */
function singleLines(lines: string[]): Map<string, number> {
  const places = new Map<string, number>()
  const repeated = new Set<string>()
  for (const [place, line] of lines.entries()) {
    if (places.has(line)) repeated.add(line)
    else places.set(line, place)
  }
  for (const line of repeated) places.delete(line)
  return places
}

// Compares two texts line by line with Myers' algorithm, which finds the smallest number of changes.

/** One line of a comparison: in both texts (" "), only in the old one ("-"), or only in the new one ("+"). */
export interface DiffOp {
  kind: ' ' | '-' | '+'
  line: string
}

/** With more lines added and removed in all, the comparison is given up. */
const MAX_D = 1500

/** Cuts a text into lines. The end of the last line is not a line of its own. */
export function splitLines(text: string): string[] {
  const lines = text.split('\n')
  if (lines.at(-1) === '') lines.pop()
  return lines
}

/** Returns the changes that turn one list of lines into the other, or null if there are too many. */
export function myers(before: string[], after: string[]): DiffOp[] | null {
  // New and deleted files need no search, which would give up the longer ones.
  if (before.length === 0) return after.map((line) => ({ kind: '+', line }))
  if (after.length === 0) return before.map((line) => ({ kind: '-', line }))
  const steps = search(before, after)
  return steps && readBackwards(before, after, steps)
}

/**
 * Returns, for each number of changes, how far every diagonal had got with one change fewer. A diagonal is the number
 * of old lines that were read minus that of the new ones; "how far" is the number of old lines.
 */
function search(before: string[], after: string[]): Int32Array[] | null {
  const middle = before.length + after.length + 1
  const furthest = new Int32Array(2 * middle + 1)
  const steps: Int32Array[] = []
  for (let changes = 0; changes <= MAX_D; changes++) {
    steps.push(furthest.slice(middle - changes - 1, middle + changes + 2))
    for (let diagonal = -changes; diagonal <= changes; diagonal += 2) {
      const isAdded = comesFromAbove(furthest, middle, diagonal, changes)
      let old = isAdded ? furthest[middle + diagonal + 1]! : furthest[middle + diagonal - 1]! + 1
      while (old < before.length && old - diagonal < after.length && before[old] === after[old - diagonal])
        old++
      furthest[middle + diagonal] = old
      if (old >= before.length && old - diagonal >= after.length) return steps
    }
  }
  return null
}

/** Whether the last change on this diagonal adds a line. If both ways lead equally far, a line is removed first. */
function comesFromAbove(furthest: Int32Array, middle: number, diagonal: number, changes: number): boolean {
  if (diagonal === -changes) return true
  return diagonal !== changes && furthest[middle + diagonal - 1]! < furthest[middle + diagonal + 1]!
}

function readBackwards(before: string[], after: string[], steps: Int32Array[]): DiffOp[] {
  const operations: DiffOp[] = []
  let old = before.length
  let now = after.length
  for (let changes = steps.length - 1; changes >= 0; changes--) {
    const furthest = steps[changes]!
    const middle = changes + 1
    const diagonal = old - now
    const isAdded = comesFromAbove(furthest, middle, diagonal, changes)
    const earlier = diagonal + (isAdded ? 1 : -1)
    const earlierOld = changes === 0 ? 0 : furthest[middle + earlier]!
    const earlierNow = changes === 0 ? 0 : earlierOld - earlier
    while (old > earlierOld && now > earlierNow) {
      operations.push({ kind: ' ', line: before[--old]! })
      now--
    }
    if (changes === 0) break
    operations.push(isAdded ? { kind: '+', line: after[--now]! } : { kind: '-', line: before[--old]! })
  }
  return operations.reverse()
}

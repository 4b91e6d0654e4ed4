/**
 * Puts together what two windows made of the same notes. Where both changed the same lines, both versions stay: a line
 * too many is deleted in a moment, a lost one is gone.
 */
export function mergeNotes(before: string, mine: string, theirs: string): string {
  if (mine === theirs) return mine
  const lines = before.split('\n')
  const changes = [changeOf(lines, theirs), changeOf(lines, mine)]
  const [first, second] = changes.toSorted((a, b) => a.start - b.start || a.end - b.end) as [Change, Change]
  if (first.end <= second.start) return apply(lines, [first, second])

  const [start, end] = [first.start, Math.max(first.end, second.end)]
  const versions = changes.flatMap((change) => [
    ...lines.slice(start, change.start),
    ...change.lines,
    ...lines.slice(change.end, end),
  ])
  return apply(lines, [{ start, end, lines: versions }])
}

/** The lines from `start` to `end` were replaced by others. */
interface Change {
  start: number
  end: number
  lines: string[]
}

function changeOf(before: string[], text: string): Change {
  const after = text.split('\n')
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let same = 0
  while (same < shorter - start && before.at(-1 - same) === after.at(-1 - same)) same++
  return { start, end: before.length - same, lines: after.slice(start, after.length - same) }
}

/** The changes come in the order of the text. */
function apply(before: string[], changes: Change[]): string {
  const after = [...before]
  for (const { start, end, lines } of changes.toReversed()) after.splice(start, end - start, ...lines)
  return after.join('\n')
}

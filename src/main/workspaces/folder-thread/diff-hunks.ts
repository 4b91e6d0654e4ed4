import { type DiffOp, myers, splitLines } from './line-diff.ts'

export interface LineDiffResult {
  /** The changes as a unified diff without the names of the files. */
  text: string
  added: number
  removed: number
  /** The texts are too long or too different to be compared. */
  tooLarge: boolean
}

export const MAX_LINES = 6000
export const TOO_LARGE: LineDiffResult = { text: '', added: 0, removed: 0, tooLarge: true }

/** How many unchanged lines are shown around each change. */
const CONTEXT = 3

export function unifiedDiff(before: string, after: string): LineDiffResult {
  const old = splitLines(before)
  const now = splitLines(after)
  if (Math.max(old.length, now.length) > MAX_LINES) return TOO_LARGE
  const operations = before === after ? [] : myers(old, now)
  if (!operations) return TOO_LARGE
  const count = (kind: DiffOp['kind']) => operations.filter((operation) => operation.kind === kind).length
  return {
    text: hunksOf(operations).join('\n'),
    added: count('+'),
    removed: count('-'),
    tooLarge: false,
  }
}

function hunksOf(operations: DiffOp[]): string[] {
  const lines: string[] = []
  let [old, now, next] = [0, 0, 0]
  for (const [begin, end] of rangesOf(operations)) {
    pass(next, begin)
    const shown = operations.slice(begin, end)
    const oldLines = shown.filter(({ kind }) => kind !== '+').length
    const newLines = shown.filter(({ kind }) => kind !== '-').length
    lines.push(`@@ -${old + 1},${oldLines} +${now + 1},${newLines} @@`)
    for (const { kind, line } of shown) lines.push(kind + line)
    pass(begin, end)
    next = end
  }
  return lines

  function pass(from: number, to: number): void {
    for (const { kind } of operations.slice(from, to)) {
      if (kind !== '+') old++
      if (kind !== '-') now++
    }
  }
}

/** Returns which operations to show. Changes whose context would touch are shown together. */
function rangesOf(operations: DiffOp[]): [number, number][] {
  const ranges: [number, number][] = []
  for (const [at, { kind }] of operations.entries()) {
    if (kind === ' ') continue
    const last = ranges.at(-1)
    const end = Math.min(operations.length, at + 1 + CONTEXT)
    if (last && at - CONTEXT <= last[1]) last[1] = end
    else ranges.push([Math.max(0, at - CONTEXT), end])
  }
  return ranges
}

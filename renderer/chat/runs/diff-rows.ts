import type { RunFileDiff } from '../../../src/shared/contract/workspaces.ts'

/** A row in the view of an agent's changes: the name of a file, some of its lines, or why it has none. */
export type DiffRow =
  | { kind: 'file'; file: RunFileDiff }
  | { kind: 'lines'; lines: string[] }
  | { kind: 'note'; note: 'missing' | 'binary' | 'tooLarge' | 'same' }

export function diffRows(files: readonly RunFileDiff[]): DiffRow[] {
  const rows: DiffRow[] = []
  for (const file of files) {
    rows.push({ kind: 'file', file })
    const note = whyWithoutLines(file)
    if (note) rows.push({ kind: 'note', note })
    else rows.push(...blocksOf(file.diff))
  }
  return rows
}

/** With a row for each line, a list of tens of thousands of rows would open slowly. */
const BLOCK_LINES = 25

function blocksOf(diff: string): DiffRow[] {
  const lines = diff.replace(/\n$/, '').split('\n')
  const count = Math.ceil(lines.length / BLOCK_LINES)
  return Array.from({ length: count }, (_, block) => ({
    kind: 'lines',
    lines: lines.slice(block * BLOCK_LINES, (block + 1) * BLOCK_LINES),
  }))
}

function whyWithoutLines({ missing, binary, tooLarge, diff }: RunFileDiff) {
  if (missing) return 'missing'
  if (binary) return 'binary'
  if (tooLarge) return 'tooLarge'
  return diff ? null : 'same'
}

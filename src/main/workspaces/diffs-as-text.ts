import type { RunFileDiff } from '../../shared/contract/workspaces.ts'

const MOST_CHARS = 60_000

/** Puts the changes of a run into one text for another agent. Files that don't fit are only named. */
export function diffsAsText(diffs: RunFileDiff[], mostChars = MOST_CHARS): string {
  let chars = 0
  const pieces = diffs.map((diff) => {
    const head = `--- ${diff.path} (${diff.kind})`
    const piece = `${head}\n${bodyOf(diff)}`
    if (chars + piece.length > mostChars) return `${head}\n(diff omitted — packet full)`
    chars += piece.length
    return piece
  })
  return pieces.join('\n\n')
}

function bodyOf({ binary, tooLarge, diff }: RunFileDiff): string {
  if (binary) return '(binary file)'
  return tooLarge ? '(too large to show line by line)' : diff || '(no textual change)'
}

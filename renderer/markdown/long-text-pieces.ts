const SHORTEST_PIECE_CHARS = 20_000

/** Splits a long text into pieces that can be drawn one after another. Each begins with a heading or a plain paragraph. */
export function piecesOf(markdown: string): string[] {
  // Any part of a text can use the footnotes and link addresses at its end, so a text that has them stays in one piece.
  if (/^ {0,3}\[[^\]\n]+\]:/m.test(markdown)) return [markdown]
  const pieces: string[] = []
  let fence = ''
  let start = 0
  let isAfterBlank = false
  for (let at = 0; at < markdown.length; ) {
    const end = markdown.indexOf('\n', at) + 1 || markdown.length
    const line = markdown.slice(at, Math.min(end, at + 100))
    const mark = /^ {0,3}(`{3,}|~{3,})/.exec(line)?.[1]
    const isApart = isAfterBlank && !fence && /^(?:#{1,6} |[\p{L}\p{N}*_[](?! |\d*[.)] ))/u.test(line)
    if (isApart && at - start >= SHORTEST_PIECE_CHARS) {
      pieces.push(markdown.slice(start, at))
      start = at
    }
    if (mark) fence = fence ? (mark.startsWith(fence) ? '' : fence) : mark
    isAfterBlank = !line.trim()
    at = end
  }
  return [...pieces, markdown.slice(start)]
}

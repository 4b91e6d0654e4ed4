const SHORTEST = 20_000

/** A long text in pieces that can be drawn one after another: each begins with a heading or a plain paragraph. */
export function piecesOf(markdown: string): string[] {
  // Footnotes and addresses that stand at the end belong to the whole text.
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
    if (isApart && at - start >= SHORTEST) {
      pieces.push(markdown.slice(start, at))
      start = at
    }
    if (mark) fence = fence ? (mark.startsWith(fence) ? '' : fence) : mark
    isAfterBlank = !line.trim()
    at = end
  }
  return [...pieces, markdown.slice(start)]
}

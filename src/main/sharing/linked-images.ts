// The pictures that a page shows out of the folder "assets" beside it.

/** Their names, each once. */
export function imagesIn(markdown: string): string[] {
  const names = new Set<string>()
  // Piece by piece, since a pattern for the whole link would look for its end from every "![" of a long page.
  const pieces = markdown.split(']')
  for (const [index, piece] of pieces.entries()) {
    const [, target] = /^\(assets\/([^)\s]+)\)/.exec(piece) ?? []
    if (target && pieces[index - 1]?.includes('![')) names.add(target.replace(/^.*\//, ''))
  }
  return [...names]
}

/** The page with the links to these pictures under their new names. */
export function renameImages(markdown: string, names: ReadonlyMap<string, string>): string {
  return markdown.replace(/\]\(assets\/([^)\s]{1,255})\)/g, (link, name: string) => {
    const newName = names.get(name)
    return newName ? `](assets/${newName})` : link
  })
}

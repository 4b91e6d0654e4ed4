// Finds and renames the pictures that a page shows from the folder "assets" beside it.

/** Returns the file names of the pictures, each once. */
export function imagesIn(markdown: string): string[] {
  const names = new Set<string>()
  // One pattern for the whole link would be slow on a long page, since it would search for the end from every "![".
  const pieces = markdown.split(']')
  for (const [index, piece] of pieces.entries()) {
    const [, target] = /^\(assets\/([^)\s]+)\)/.exec(piece) ?? []
    if (target && pieces[index - 1]?.includes('![')) names.add(target.replace(/^.*\//, ''))
  }
  return [...names]
}

/**
 * Returns the text with its links to pictures changed to their new names. `names` has the new name for each old one.
 */
export function renameImages(markdown: string, names: ReadonlyMap<string, string>): string {
  return markdown.replace(/\]\(assets\/([^)\s]{1,255})\)/g, (link, name: string) => {
    const newName = names.get(name)
    return newName ? `](assets/${newName})` : link
  })
}

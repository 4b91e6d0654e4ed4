// Reads the XML files inside of Word, PowerPoint and Excel files, which have much in common. Here they are called
// parts.

import { attribute, markupPieces, type Tag } from './markup.ts'

/**
 * Elements whose content is not shown as text in this place: positions of tabs, a second version for older programs,
 * the old place of moved text, slide numbers, and the pronunciation of words.
 */
const HIDING = new Set(['tabs', 'tabLst', 'Fallback', 'moveFrom', 'fld', 'rPh'])

/**
 * Yields the texts that are shown, and the tags around them. These texts are only in elements with the name "t", and
 * "v" in cells. Other elements contain field codes, deleted text or positions.
 */
export function* visiblePieces(xml: string): Generator<string | Tag> {
  let hiddenBy = 0
  let isShown = false
  for (const piece of markupPieces(xml)) {
    if (typeof piece !== 'string' && HIDING.has(piece.name)) {
      if (!piece.isEmpty) hiddenBy += piece.isEnd ? -1 : 1
      continue
    }
    if (hiddenBy) continue
    if (typeof piece === 'string') {
      if (isShown) yield piece
    } else if (piece.name === 't' || piece.name === 'v') isShown = !piece.isEnd && !piece.isEmpty
    else yield piece
  }
}

/** Returns the start tags of all elements with this name. */
export function elementsIn(part: Buffer | undefined, name: string): Tag[] {
  return [...markupPieces(part?.toString('utf8') ?? '')]
    .filter((piece) => typeof piece !== 'string')
    .filter((tag) => tag.name === name && !tag.isEnd)
}

const linkTarget = attribute('Target')
const ownId = attribute('Id')

/** Returns the links in a part to other parts of the same file. */
export function linksIn(part: Buffer): { id: string; target: string }[] {
  return elementsIn(part, 'Relationship').map((link) => ({ id: ownId(link), target: linkTarget(link) }))
}

/** Returns the parts whose names match `kind`, in the order of the numbers in their names. */
export function numbered(parts: Map<string, Buffer>, kind: RegExp): { number: number; part: Buffer }[] {
  return [...parts]
    .flatMap(([name, part]) => {
      const number = kind.exec(name)?.[1]
      return number ? [{ number: Number(number), part }] : []
    })
    .sort((one, other) => one.number - other.number)
}

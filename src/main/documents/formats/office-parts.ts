// What the parts of Office files have in common, whichever program they are for.

import { attribute, markupPieces, type Tag } from './markup.ts'

/**
 * What hides text that is not shown where it stands: positions of tabs, the second form that older programs read, the
 * old place of moved text, numbers that stand on every slide, how a word is spoken.
 */
const HIDING = new Set(['tabs', 'tabLst', 'Fallback', 'moveFrom', 'fld', 'rPh'])

/**
 * The texts that a reader sees, and the tags around them. Only elements named "t", and "v" in cells, hold such texts; field
 * codes, deleted text and positions stand in others.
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

/** The elements of one name. */
export function elementsIn(part: Buffer | undefined, name: string): Tag[] {
  return [...markupPieces(part?.toString('utf8') ?? '')]
    .filter((piece) => typeof piece !== 'string')
    .filter((tag) => tag.name === name && !tag.isEnd)
}

const linkTarget = attribute('Target')
const ownId = attribute('Id')

/** To which other parts of its archive a part points. */
export function linksIn(part: Buffer): { id: string; target: string }[] {
  return elementsIn(part, 'Relationship').map((link) => ({ id: ownId(link), target: linkTarget(link) }))
}

/** The parts of one kind in the order of the numbers in their names. */
export function numbered(parts: Map<string, Buffer>, kind: RegExp): { number: number; part: Buffer }[] {
  return [...parts]
    .flatMap(([name, part]) => {
      const number = kind.exec(name)?.[1]
      return number ? [{ number: Number(number), part }] : []
    })
    .sort((one, other) => one.number - other.number)
}

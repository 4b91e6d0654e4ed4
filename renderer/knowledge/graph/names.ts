// Decides which nodes of the graph have their name written beside them, so that no name covers another.

import { clip } from '../../../src/shared/text.ts'
import type { Layout, Node } from './layout.ts'
import { toPlane, type View } from './view.ts'

/** Up to this many nodes, all can have a name. */
const FEW_NODES = 80
/** More names could not be read, and drawing them takes longer than everything else. */
const MOST_NAMES = 120
const TITLE_CHARS = 24

export const nameOf = ({ title }: Node) => clip(title, TITLE_CHARS)

/**
 * In a large graph, only people and projects have names. Where there is no room for all names, nodes with more links come first.
 */
export function namedNodes(
  { nodes }: Layout,
  view: View,
  canvas: { width: number; height: number },
  pointed: Node | null,
): Node[] {
  const from = toPlane(view, { x: 0, y: 0 })
  const to = toPlane(view, { x: canvas.width, y: canvas.height })
  const named = nodes.filter(({ kind, x, y }) => {
    const isInSight = x > from.x && x < to.x && y > from.y && y < to.y
    return isInSight && (nodes.length <= FEW_NODES || kind === 'person' || kind === 'project')
  })
  const byLinks = named.filter((node) => node !== pointed).sort((a, b) => b.degree - a.degree)
  return withRoom(pointed ? [pointed, ...byLinks] : byLinks, view.scale)
}

const LINE_PX = 13
const GAP_PX = 6
const LETTER_PX = 6.5
const CHINESE_PX = 11

function withRoom(nodes: Node[], scale: number): Node[] {
  const placed: { node: Node; start: number; end: number; y: number }[] = []
  for (const node of nodes) {
    if (placed.length === MOST_NAMES) break
    const start = (node.x + node.radius) * scale
    const end = start + widthOf(nameOf(node)) + GAP_PX
    const y = node.y * scale
    const isFree = placed.every(
      (other) => Math.abs(other.y - y) >= LINE_PX || other.end <= start || end <= other.start,
    )
    if (isFree) placed.push({ node, start, end, y })
  }
  return placed.map(({ node }) => node)
}

/** Estimates how wide a name is, since measuring each name at each step would take too long. */
function widthOf(name: string): number {
  return [...name].reduce((width, letter) => width + (letter > '\u2e7f' ? CHINESE_PX : LETTER_PX), 0)
}

// Finds a place for each node of the graph, step by step: all nodes push each other away, links pull theirs together, and the steps
// get smaller and smaller.

import { clamp } from '../../../src/shared/clamp.ts'
import type { KnowledgeGraph } from '../../../src/shared/contract/wiki.ts'
import { type Body, repel } from './repulsion.ts'

export interface Node extends Body {
  id: string
  title: string
  kind: KnowledgeGraph['nodes'][number]['kind']
  /** How many links the node has. */
  degree: number
  radius: number
}

export interface Layout {
  nodes: Node[]
  links: { source: Node; target: Node }[]
  width: number
  height: number
  /** How far nodes move in a step. Falls from 1 to COLD, at which they have settled. */
  heat: number
}

const COLD = 0.02
const COOLING = 0.995
const LINK = { length: 70, strength: 0.012 }
const TO_CENTRE = 0.002
const DAMPING = 0.82
const EDGE = 12

export function createLayout(graph: KnowledgeGraph, width: number, height: number): Layout {
  const radius = 0.32 * Math.min(width, height)
  const nodes = graph.nodes.map(({ id, title, kind }, position): Node => {
    const angle = (2 * Math.PI * position) / graph.nodes.length
    const [x, y] = [width / 2 + radius * Math.cos(angle), height / 2 + radius * Math.sin(angle)]
    return { id, title, kind, x, y, vx: 0, vy: 0, degree: 0, radius: 0 }
  })
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const links = graph.links.flatMap((link) => {
    const [source, target] = [byId.get(link.source), byId.get(link.target)]
    return source && target ? [{ source, target }] : []
  })
  for (const { source, target } of links) {
    source.degree += 1
    target.degree += 1
  }
  for (const node of nodes) node.radius = Math.min(4 + 1.1 * node.degree, 14)
  return { nodes, links, width, height, heat: 1 }
}

export const isSettled = ({ heat }: Layout) => heat <= COLD

/** Moves all nodes one step further. */
export function moveNodes(layout: Layout): void {
  const { nodes, links, width, height, heat } = layout
  repel(nodes)
  for (const { source, target } of links) {
    const [x, y] = [target.x - source.x, target.y - source.y]
    const distance = Math.max(1, Math.hypot(x, y))
    const force = ((distance - LINK.length) * LINK.strength) / distance
    source.vx += x * force
    source.vy += y * force
    target.vx -= x * force
    target.vy -= y * force
  }
  for (const node of nodes) {
    node.vx = (node.vx + (width / 2 - node.x) * TO_CENTRE) * DAMPING
    node.vy = (node.vy + (height / 2 - node.y) * TO_CENTRE) * DAMPING
    node.x = clamp(node.x + node.vx * heat, EDGE, width - EDGE)
    node.y = clamp(node.y + node.vy * heat, EDGE, height - EDGE)
  }
  layout.heat = Math.max(COLD, heat * COOLING)
}

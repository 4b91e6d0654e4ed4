// Which part of the graph is in view. The nodes lie on a plane that can be larger than the canvas that shows it.

import { clamp } from '../../../src/shared/clamp.ts'
import type { Layout, Node } from './layout.ts'

export interface View {
  scale: number
  /** Where the top left corner of the plane is on the canvas. */
  x: number
  y: number
}

export interface Point {
  x: number
  y: number
}

const SCALES = { least: 0.3, most: 4 }
const ZOOM_PER_PIXEL = 0.0018

/** Returns how many times wider than the canvas the plane has to be, so that no nodes are pressed against its edge. */
export function roomFor(nodes: number): number {
  return clamp(Math.sqrt(nodes / 100), 1, 1 / SCALES.least)
}

/** Turns a point on the canvas into one on the plane. */
export function toPlane({ scale, x, y }: View, point: Point): Point {
  return { x: (point.x - x) / scale, y: (point.y - y) / scale }
}

/** Zooms in or out. The place under the pointer stays where it is. */
export function zoom(view: View, pointer: Point, wheel: number): View {
  const scale = clamp(view.scale * Math.exp(-ZOOM_PER_PIXEL * wheel), SCALES.least, SCALES.most)
  const fixed = toPlane(view, pointer)
  return { scale, x: pointer.x - fixed.x * scale, y: pointer.y - fixed.y * scale }
}

const REACH_PX = 18

/** Returns the node that is nearest to the pointer; null if none is near. */
export function nodeAt({ nodes }: Layout, view: View, pointer: Point): Node | null {
  const { x, y } = toPlane(view, pointer)
  let [nearest, reach]: [Node | null, number] = [null, REACH_PX / view.scale]
  for (const node of nodes) {
    const distance = Math.hypot(node.x - x, node.y - y)
    if (distance < reach) [nearest, reach] = [node, distance]
  }
  return nearest
}

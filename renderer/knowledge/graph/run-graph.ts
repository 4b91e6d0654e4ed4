// Runs the graph on its canvas. While the nodes still move to their places, the user can already shift the graph, zoom and open
// a node.

import type { KnowledgeGraph } from '../../../src/shared/contract/wiki.ts'
import { wantsLessMotion } from '../../ui/behaviour/less-motion.ts'
import { draw } from './draw.ts'
import { createLayout, isSettled, moveNodes, type Node } from './layout.ts'
import { nodeAt, type Point, roomFor, toPlane, type View, zoom } from './view.ts'

const STEPS_PER_FRAME = 3
/** Longer frames would delay the reaction to a click. */
const FRAME_MS = 8
/** For users who want less motion, this many steps are calculated before the graph is drawn, and none after that. */
const STILL_STEPS = 243
/** The pointer may move this far while it is pressed, and the press still counts as a click. */
const CLICK_PX = 3

interface Options {
  onOpen: (node: Node) => void
  /** Called with the node that the pointer or the arrow keys have reached; null when they have left it. */
  onPoint: (node: Node | null) => void
}

/** Returns the function that ends the graph. */
export function runGraph(canvas: HTMLCanvasElement, graph: KnowledgeGraph, { onOpen, onPoint }: Options) {
  const context = canvas.getContext('2d')!
  const room = roomFor(graph.nodes.length)
  const layout = createLayout(graph, canvas.clientWidth * room, canvas.clientHeight * room)
  let view: View = { scale: 1 / room, x: 0, y: 0 }
  let pointed: Node | null = null
  let pressed: { at: Point; view: View; hasMoved: boolean } | null = null
  let frame = 0
  let steps = 0

  const isStill = wantsLessMotion()
  const isMoving = () => !isSettled(layout) && !(isStill && steps >= STILL_STEPS)

  function next() {
    frame = 0
    const end = performance.now() + FRAME_MS
    for (let step = 0; isMoving() && (step < STEPS_PER_FRAME || isStill) && performance.now() < end; step++) {
      moveNodes(layout)
      steps += 1
    }
    if (!isStill || !isMoving()) draw(context, layout, view, pointed)
    if (isMoving()) redraw()
  }
  function redraw() {
    frame ||= requestAnimationFrame(next)
  }

  function fit() {
    const { clientWidth: width, clientHeight: height } = canvas
    if (!width || !height) return
    const ratio = window.devicePixelRatio || 1
    canvas.width = width * ratio
    canvas.height = height * ratio
    layout.width = width * room
    layout.height = height * room
    // Changing the size of a canvas clears it.
    draw(context, layout, view, pointed)
  }

  function point(node: Node | null) {
    canvas.style.cursor = node ? 'pointer' : 'default'
    if (node === pointed) return
    pointed = node
    onPoint(node)
    redraw()
  }

  function press(event: PointerEvent) {
    canvas.setPointerCapture(event.pointerId)
    pressed = { at: placeOf(event), view, hasMoved: false }
  }
  function move(event: PointerEvent) {
    const at = placeOf(event)
    if (!pressed) return point(nodeAt(layout, view, at))
    const [x, y] = [at.x - pressed.at.x, at.y - pressed.at.y]
    pressed.hasMoved ||= Math.hypot(x, y) > CLICK_PX
    if (!pressed.hasMoved) return
    view = { ...view, x: pressed.view.x + x, y: pressed.view.y + y }
    redraw()
  }
  function release(event: PointerEvent) {
    const isClick = pressed && !pressed.hasMoved
    pressed = null
    const node = isClick && nodeAt(layout, view, placeOf(event))
    if (node) onOpen(node)
  }
  function turnWheel(event: WheelEvent) {
    event.preventDefault()
    view = zoom(view, placeOf(event), event.deltaY)
    redraw()
  }

  /** The arrow keys go through all nodes, those with the most links first. */
  function pressKey(event: KeyboardEvent) {
    if (event.key === 'Enter' && pointed) return onOpen(pointed)
    const by = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key]
    if (!by) return
    event.preventDefault()
    const order = layout.nodes.toSorted((a, b) => b.degree - a.degree)
    const at = pointed ? order.indexOf(pointed) + by : 0
    point(order.at(at % order.length)!)
    bringIntoSight(pointed!)
  }
  function bringIntoSight(node: Node) {
    const [from, to] = [
      { x: 0, y: 0 },
      { x: canvas.clientWidth, y: canvas.clientHeight },
    ].map((corner) => toPlane(view, corner)) as [Point, Point]
    if (node.x > from.x && node.x < to.x && node.y > from.y && node.y < to.y) return
    const { scale } = view
    view = { scale, x: canvas.clientWidth / 2 - node.x * scale, y: canvas.clientHeight / 2 - node.y * scale }
  }

  const ended = new AbortController()
  const { signal } = ended
  canvas.addEventListener('pointerdown', press, { signal })
  canvas.addEventListener('pointermove', move, { signal })
  canvas.addEventListener('pointerup', release, { signal })
  canvas.addEventListener('pointerleave', () => !pressed && point(null), { signal })
  canvas.addEventListener('wheel', turnWheel, { signal, passive: false })
  canvas.addEventListener('keydown', pressKey, { signal })
  canvas.addEventListener('blur', () => point(null), { signal })
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', redraw, { signal })
  const resized = new ResizeObserver(fit)
  resized.observe(canvas)
  redraw()

  return () => {
    ended.abort()
    resized.disconnect()
    cancelAnimationFrame(frame)
  }
}

const placeOf = ({ offsetX: x, offsetY: y }: MouseEvent): Point => ({ x, y })

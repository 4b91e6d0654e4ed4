import type { Layout, Node } from './layout.ts'
import { namedNodes, nameOf } from './names.ts'
import type { View } from './view.ts'

/** The colours of the nodes, which are the same in light and dark. People stand out, since the graph is about them. */
export const KIND_COLOR: Record<Node['kind'], string> = {
  person: '#c2603f',
  project: '#4e7d90',
  meeting: '#958d7e',
  journal: '#b29455',
  doc: '#7e766a',
}

/** Reads a colour of the style sheet, in a form that the canvas understands. */
function token(name: string, alpha: number): string {
  const channels = getComputedStyle(document.documentElement).getPropertyValue(name).trim()
  return channels ? `rgb(${channels} / ${alpha})` : `rgba(128,128,128,${alpha})`
}

/** Draws the whole graph. The node that is pointed at stands out with its links and neighbours. */
export function draw(
  context: CanvasRenderingContext2D,
  layout: Layout,
  view: View,
  pointed: Node | null,
): void {
  const { nodes, links } = layout
  const { width, height } = context.canvas
  const ratio = window.devicePixelRatio || 1
  context.setTransform(1, 0, 0, 1, 0, 0)
  context.clearRect(0, 0, width, height)
  context.setTransform(ratio * view.scale, 0, 0, ratio * view.scale, ratio * view.x, ratio * view.y)

  const isPointed = ({ source, target }: Layout['links'][number]) => source === pointed || target === pointed
  context.lineWidth = 1 / view.scale
  const pointedLinks = pointed ? links.filter(isPointed) : []
  drawLinks(context, pointed ? links.filter((link) => !isPointed(link)) : links, token('--c-muted', 0.16))
  drawLinks(context, pointedLinks, token('--c-accent', 0.55))

  const near = new Set([pointed, ...pointedLinks.flatMap(({ source, target }) => [source, target])])
  const alphaOf = (node: Node) => (pointed && !near.has(node) ? 0.25 : 1)
  for (const node of nodes) {
    context.globalAlpha = alphaOf(node)
    context.fillStyle = KIND_COLOR[node.kind] ?? KIND_COLOR.doc
    context.beginPath()
    context.arc(node.x, node.y, node.radius, 0, 2 * Math.PI)
    context.fill()
  }

  context.fillStyle = token('--c-ink', 1)
  for (const node of namedNodes(layout, view, { width: width / ratio, height: height / ratio }, pointed)) {
    const weight = node === pointed ? '600 ' : ''
    context.globalAlpha = alphaOf(node)
    context.font = `${weight}${11 / view.scale}px system-ui, "PingFang SC", sans-serif`
    const [x, y] = [node.x + node.radius + 4 / view.scale, node.y + 3.5 / view.scale]
    context.fillText(nameOf(node), x, y)
  }
  context.globalAlpha = 1
}

function drawLinks(context: CanvasRenderingContext2D, links: Layout['links'], color: string): void {
  context.strokeStyle = color
  context.beginPath()
  for (const { source, target } of links) {
    context.moveTo(source.x, source.y)
    context.lineTo(target.x, target.y)
  }
  context.stroke()
}

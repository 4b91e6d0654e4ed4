// Makes all nodes of the graph push each other away. Thousands of nodes would make millions of pairs, so nodes that are close
// together count as a single one, in their middle, for a node that is far away from them.

export interface Body {
  x: number
  y: number
  vx: number
  vy: number
}

const STRENGTH = 900
/** Up to this many nodes, each pair is calculated. */
const FEW_BODIES = 300

export function repel(bodies: Body[]): void {
  if (bodies.length <= FEW_BODIES) {
    for (const [at, body] of bodies.entries()) {
      for (let other = 0; other < at; other++) {
        const { x, y } = pushBetween(body, bodies[other]!)
        push(body, x, y)
        push(bodies[other]!, -x, -y)
      }
    }
    return
  }
  const all = cellOf(bodies, 0)
  for (const body of bodies) pushAway(body, all)
}

function push(body: Body, x: number, y: number): void {
  body.vx += x
  body.vy += y
}

/** Returns the force that pushes `body` away from `other`. */
function pushBetween(body: Body, other: Body): { x: number; y: number } {
  const [x, y] = [body.x - other.x, body.y - other.y]
  const square = x * x + y * y
  // Bodies in the same place are pushed in a random direction.
  if (square < 1) return { x: (Math.random() - 0.5) * STRENGTH, y: (Math.random() - 0.5) * STRENGTH }
  const force = STRENGTH / (square * Math.sqrt(square))
  return { x: x * force, y: y * force }
}

/** A group of bodies that are close together. */
interface Cell {
  /** The middle of the bodies. */
  x: number
  y: number
  /** The longer side of the rectangle around the bodies. */
  size: number
  bodies: Body[]
  /** The same bodies in up to four smaller cells; null for a cell that isn't divided. */
  parts: Cell[] | null
}

const SMALLEST_CELL = 8
/** Bodies in the same place could be divided for ever. */
const DEEPEST = 16

function cellOf(bodies: Body[], depth: number): Cell {
  let [left, right, top, bottom, x, y] = [Infinity, -Infinity, Infinity, -Infinity, 0, 0]
  for (const body of bodies) {
    x += body.x / bodies.length
    y += body.y / bodies.length
    left = Math.min(left, body.x)
    right = Math.max(right, body.x)
    top = Math.min(top, body.y)
    bottom = Math.max(bottom, body.y)
  }
  const cell: Cell = { x, y, size: Math.max(right - left, bottom - top), bodies, parts: null }
  if (bodies.length <= SMALLEST_CELL || depth === DEEPEST) return cell

  const quarters: Body[][] = [[], [], [], []]
  const [middle, centre] = [(left + right) / 2, (top + bottom) / 2]
  for (const body of bodies) quarters[(body.x < middle ? 0 : 1) + (body.y < centre ? 0 : 2)]!.push(body)
  cell.parts = quarters.filter(({ length }) => length > 0).map((quarter) => cellOf(quarter, depth + 1))
  return cell
}

/** A cell counts as a single body from a distance of this many times its size. */
const FAR = 1.1

function pushAway(body: Body, cell: Cell): void {
  const [x, y] = [body.x - cell.x, body.y - cell.y]
  const square = x * x + y * y
  if (square > (FAR * cell.size) ** 2 && square >= 1) {
    const force = (STRENGTH * cell.bodies.length) / (square * Math.sqrt(square))
    push(body, x * force, y * force)
  } else if (cell.parts) {
    for (const part of cell.parts) pushAway(body, part)
  } else {
    for (const other of cell.bodies) {
      if (other === body) continue
      const away = pushBetween(body, other)
      push(body, away.x, away.y)
    }
  }
}

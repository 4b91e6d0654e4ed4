/*
 * Checks the graph's calculations without drawing anything: merging pages of one person, laying
 * out nodes, choosing names, repulsion and the view. The inputs are fixed and built in code, so
 * each run gives the same numbers. Where the result is an approximation, as with repulsion, the
 * test works out the exact value itself and compares.
 */
import { expect, test } from 'vitest'
import type { KnowledgeGraph } from '../../../src/shared/contract/wiki.ts'
import { createLayout, isSettled, moveNodes } from './layout.ts'
import { mergeTwins } from './merge-twins.ts'
import { namedNodes } from './names.ts'
import { type Body, repel } from './repulsion.ts'
import { nodeAt, toPlane, type View, zoom } from './view.ts'

/**
 * The title defaults to the id and the kind to a person, so tests name only what matters to them.
 */
const node = (id: string, title = id, kind: KnowledgeGraph['nodes'][number]['kind'] = 'person') => ({
  id,
  title,
  kind,
  mtime: 0,
})

test('shows a person with pages in two wikis as one node, with one link from each other page', () => {
  const graph: KnowledgeGraph = {
    nodes: [
      node('a/ann.md', 'ann lee'),
      node('b/ann.md', 'Ann Lee '),
      node('b/kestrel.md', 'ann lee', 'project'),
      node('a/one.md', 'one page', 'doc'),
      node('b/one.md', 'one page', 'doc'),
    ],
    links: [
      { source: 'a/one.md', target: 'a/ann.md' },
      { source: 'a/one.md', target: 'b/ann.md' },
      { source: 'b/one.md', target: 'b/ann.md' },
    ],
  }
  const { nodes, links } = mergeTwins(graph)
  // Five nodes become four. The two people merge despite capitals and a trailing space, while the
  // project of the same name and the two documents with equal titles stay apart.
  expect(nodes.map(({ title }) => title)).toEqual(['Ann Lee', 'Ann Lee', 'one page', 'one page'])
  // Links to b/ann.md now end at a/ann.md, which makes the first two links the same, so one of
  // them goes.
  expect(links).toEqual([
    { source: 'a/one.md', target: 'a/ann.md' },
    { source: 'b/one.md', target: 'a/ann.md' },
  ])
})

test('puts linked nodes close together, apart from the others and inside the canvas', () => {
  const names = Array.from({ length: 12 }, (_, number) => `${number}`)
  // Makes two groups: 0 to 5 are linked to node 0, and 6 to 11 to node 6.
  const links = names.map((name, number) => ({ source: name, target: number < 6 ? '0' : '6' }))
  const layout = createLayout({ nodes: names.map((name) => node(name)), links }, 900, 700)
  let steps = 0
  for (; !isSettled(layout); steps++) moveNodes(layout)
  // An exact number, so any change in how soon the layout settles shows up here.
  expect(steps).toBe(781)

  const distance = (a: Body, b: Body) => Math.hypot(a.x - b.x, a.y - b.y)
  const { nodes } = layout
  const isNearFirst = nodes.map((one) => distance(one, nodes[0]!) < distance(one, nodes[6]!))
  expect(isNearFirst).toEqual(nodes.map((_, number) => number < 6))
  const all = nodes.flatMap((one) =>
    nodes.filter((other) => other !== one).map((other) => distance(one, other)),
  )
  expect(Math.min(...all)).toBeGreaterThan(10)
  // Keeps a margin of 12 on each side: 900 - 12 = 888 and 700 - 12 = 688.
  expect(nodes.every(({ x, y }) => x >= 12 && x <= 888 && y >= 12 && y <= 688)).toBe(true)
})

test('leaves out names that would cover another, and prefers the node pointed at and those with many links', () => {
  const names = ['Ann Lee', '王伟', 'Bo', 'Far']
  const layout = createLayout(
    { nodes: names.map((name) => node(name)), links: [{ source: 'Bo', target: 'Far' }] },
    900,
    700,
  )
  // Set by hand instead of by the layout, so that it is known which names collide.
  const places = [
    [100, 100],
    [130, 105],
    [125, 96],
    [160, 100],
  ] as const
  for (const [at, [x, y]] of places.entries()) Object.assign(layout.nodes[at]!, { x, y, radius: 4 })
  const named = (pointed: number | null) =>
    namedNodes(
      layout,
      { scale: 1, x: 0, y: 0 },
      { width: 900, height: 700 },
      pointed === null ? null : layout.nodes[pointed]!,
    )
  // Bo and Far have a link and go before the two without one, whose names would run into Bo's.
  expect(named(null).map(({ title }) => title)).toEqual(['Bo', 'Far'])
  // Pointing at Ann Lee puts her first, and now Bo has to give way; Far is clear of both.
  expect(named(0).map(({ title }) => title)).toEqual(['Ann Lee', 'Far'])
})

test('pushes thousands of nodes apart nearly as if each pair were calculated', () => {
  const bodies = Array.from({ length: 2000 }, (_, at): Body => {
    // A spiral that spreads the bodies evenly without chance: number 100 lies 12 * 10 = 120 from
    // the centre.
    const [angle, radius] = [at * 2.4, 12 * Math.sqrt(at)]
    return { x: radius * Math.cos(angle), y: radius * Math.sin(angle), vx: 0, vy: 0 }
  })
  repel(bodies)
  let [error, force] = [0, 0]
  for (const body of bodies) {
    const exact = { x: 0, y: 0 }
    for (const other of bodies) {
      const [x, y] = [body.x - other.x, body.y - other.y]
      // A body compared with itself has distance 0. Infinity makes its share 0, where dividing by
      // 0 would give NaN.
      const cube = Math.hypot(x, y) ** 3 || Infinity
      // The push falls with the square of the distance: 30 apart it is 900 * 30 / 27000 = 1.
      exact.x += (900 * x) / cube
      exact.y += (900 * y) / cube
    }
    // The velocities began at 0, so after repel they hold just the push.
    error += Math.hypot(body.vx - exact.x, body.vy - exact.y)
    force += Math.hypot(exact.x, exact.y)
  }
  // Compares sums over all bodies, so a single one may be further off than 15%.
  expect(error / force).toBeLessThan(0.15)
})

test('keeps the place under the pointer while zooming, and finds the node near the pointer', () => {
  const pointer = { x: 200, y: 150 }
  let view: View = { scale: 1, x: 0, y: 0 }
  // The last step is large enough to reach the smallest scale, 0.3, and the place must hold even
  // there.
  for (const wheel of [-300, -4000, 9000]) {
    const before = toPlane(view, pointer)
    view = zoom(view, pointer, wheel)
    const after = toPlane(view, pointer)
    expect([after.x, after.y]).toEqual([before.x, before.y].map((value) => expect.closeTo(value)))
  }
  expect(view.scale).toBe(0.3)

  const layout = createLayout({ nodes: [node('a'), node('b')], links: [] }, 1000, 1000)
  const [a] = layout.nodes
  // Gives a point px screen pixels to the right of node a, in a view with scale 0.3 and no offset.
  const at = (px: number) => ({ x: a!.x * 0.3 + px, y: a!.y * 0.3 })
  const whole = { scale: 0.3, x: 0, y: 0 }
  // The reach is measured on screen: 17 pixels still hit, although they are about 57 units in the
  // plane, and 19 miss.
  expect(nodeAt(layout, whole, at(17))).toBe(a)
  expect(nodeAt(layout, whole, at(19))).toBeNull()
})

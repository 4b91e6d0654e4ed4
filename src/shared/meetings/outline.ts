import { POINT_START, pointsOf, stripAnchors } from './summary-anchors.ts'

export interface OutlinePoint {
  text: string
  /** What belongs to it: items that are indented further, all below a heading, and the translation that is quoted below it. */
  below: OutlinePoint[]
}

/** The points of a text, each with those below it. An empty line is a point, too. */
export function outlineOf(markdown: string): OutlinePoint[] {
  const all: OutlinePoint = { text: '', below: [] }
  const above = [{ point: all, level: Number.NEGATIVE_INFINITY }]
  for (const text of pointsOf(markdown)) {
    const point: OutlinePoint = { text, below: [] }
    if (!text.trim()) {
      above.at(-1)!.point.below.push(point)
      continue
    }
    const level = levelOf(text)
    const isBelow = (other: (typeof above)[number]) =>
      other.level < level ||
      (other.level === level && POINT_START.test(text) && introducesList(other.point.text))
    while (!isBelow(above.at(-1)!)) above.pop()
    above.at(-1)!.point.below.push(point)
    above.push({ point, level })
  }
  return all.below
}

function levelOf(point: string): number {
  const [, signs] = /^\s*(#{1,6})\s/.exec(point) ?? []
  if (signs) return signs.length - 7
  return point.search(/\S/) + (/^\s*>/.test(point) ? 0.5 : 0)
}

/** Whether the list after a line belongs to it, though it isn't indented: "Only for us: [@internal]", "**For us** [@internal]". */
const introducesList = (point: string) =>
  !POINT_START.test(point) && /[:：]$|^\*\*[^*]+\*\*$/.test(stripAnchors(point).trim())

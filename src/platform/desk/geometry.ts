import { clamp } from '../../shared/clamp.ts'
import type { Display, Point, Rectangle } from '../desktop.ts'

const MENU_BAR_HEIGHT = 28

export function displayOf(width: number, height: number, scaleFactor = 1): Display {
  return {
    id: 1,
    bounds: { x: 0, y: 0, width, height },
    workArea: { x: 0, y: MENU_BAR_HEIGHT, width, height: height - MENU_BAR_HEIGHT },
    scaleFactor,
  }
}

/** Moves a rectangle into an area. It only gets smaller if it is larger than the area. */
export function fitInto(area: Rectangle, wanted: Rectangle): Rectangle {
  const width = Math.min(wanted.width, area.width)
  const height = Math.min(wanted.height, area.height)
  return {
    x: clamp(wanted.x, area.x, area.x + area.width - width),
    y: clamp(wanted.y, area.y, area.y + area.height - height),
    width,
    height,
  }
}

interface Size {
  width: number
  height: number
}

/** The place for a window that has none of its own: in the middle, or beside the windows that have one. */
export function freePlace(workArea: Rectangle, size: Size, taken: Rectangle[] = []): Rectangle {
  return fitInto(taken.reduce(roomBeside, workArea), centredIn(workArea, size))
}

function centredIn(area: Rectangle, { width, height }: Size): Rectangle {
  const x = Math.round(area.x + (area.width - width) / 2)
  const y = Math.round(area.y + (area.height - height) / 2)
  return { x, y, width, height }
}

const GAP = 8
/** A narrower window would be too small to use. */
const LEAST_WIDTH = 480

/** The wider free part of an area to the left or right of a window; the whole area if neither part is wide enough. */
function roomBeside(area: Rectangle, taken: Rectangle): Rectangle {
  const end = area.x + area.width
  const start = taken.x + taken.width + GAP
  const left = { ...area, width: taken.x - GAP - area.x }
  const right = { ...area, x: start, width: end - start }
  const wider = left.width >= right.width ? left : right
  return wider.width >= LEAST_WIDTH ? wider : area
}

export function nearestDisplay(displays: Display[], point: Point): Display {
  return displays.reduce((nearest, display) =>
    distance(display.bounds, point) < distance(nearest.bounds, point) ? display : nearest,
  )
}

function distance(area: Rectangle, point: Point): number {
  return Math.hypot(
    point.x - clamp(point.x, area.x, area.x + area.width),
    point.y - clamp(point.y, area.y, area.y + area.height),
  )
}

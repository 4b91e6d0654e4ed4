import { desktop, type Rectangle } from '../../platform/desktop.ts'

/** The free area of the display that holds the rectangle's corner, or of the primary display without one. */
export function workAreaAt(rectangle: Rectangle | null | undefined): Rectangle {
  if (!rectangle) return desktop.screen.primary().workArea
  return desktop.screen.nearest({ x: Math.round(rectangle.x), y: Math.round(rectangle.y) }).workArea
}

export function workAreaUnderPointer(): Rectangle {
  return desktop.screen.nearest(desktop.screen.pointer()).workArea
}

import { desktop, type Rectangle } from '../../platform/desktop.ts'

/**
 * Returns the free area of the display that contains the corner of the rectangle. Without a rectangle, that is the
 * primary display.
 */
export function workAreaAt(rectangle: Rectangle | null | undefined): Rectangle {
  if (!rectangle) return desktop.screen.primary().workArea
  return desktop.screen.nearest({ x: Math.round(rectangle.x), y: Math.round(rectangle.y) }).workArea
}

export function workAreaUnderPointer(): Rectangle {
  return desktop.screen.nearest(desktop.screen.pointer()).workArea
}

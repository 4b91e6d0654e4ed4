// The sizes of the small windows and their places on the screen, in points. The size of the main window stands in
// `main-window.ts`.

import type { Display, Point, Rectangle } from '../../platform/desktop.ts'
import { clamp } from '../../shared/clamp.ts'

export const POPOVER = { width: 360, height: 262 }
export const LIVE = { width: 430, height: 644 }
export const BANNER = { width: 390, height: 92 }
export const CONSENT = { width: 440, height: 384 }
export const DICTATION = { width: 480, height: 128 }
export const SNAP = { width: 376, height: 320 }
export const PALETTE = { width: 560, height: 400 }

const EDGE = 8
const FLOATING_EDGE = 16
const DRAGGABLE = 40

function right(area: Rectangle): number {
  return area.x + area.width
}

function bottom(area: Rectangle): number {
  return area.y + area.height
}

function centredAcross(area: Rectangle, width: number): number {
  return Math.round(area.x + (area.width - width) / 2)
}

/** Returns a place under the menu-bar icon, or in the top right corner when it isn't known where the icon is. */
export function popoverPlace(area: Rectangle, icon: Rectangle | null): Point {
  if (!icon) return { x: right(area) - POPOVER.width - EDGE, y: area.y + EDGE }
  const centred = Math.round(icon.x + icon.width / 2 - POPOVER.width / 2)
  const x = clamp(centred, area.x + EDGE, right(area) - POPOVER.width - EDGE)
  return { x, y: Math.round(bottom(icon) + 4) }
}

export function popoverHeight(asked: number): number {
  return clamp(Math.round(asked), 160, 600)
}

export function livePlace(area: Rectangle): Point {
  return { x: right(area) - LIVE.width - EDGE, y: area.y + EDGE }
}

export function bannerPlace(area: Rectangle): Point {
  return { x: right(area) - BANNER.width - FLOATING_EDGE, y: area.y + FLOATING_EDGE }
}

export function consentPlace(area: Rectangle): Point {
  return {
    x: centredAcross(area, CONSENT.width),
    y: Math.round(area.y + Math.max(24, (area.height - CONSENT.height) / 3)),
  }
}

export function dictationPlace(area: Rectangle): Point {
  return { x: centredAcross(area, DICTATION.width), y: Math.round(bottom(area) - DICTATION.height - 28) }
}

export function snapPlace(area: Rectangle): Point {
  return { x: right(area) - SNAP.width - FLOATING_EDGE, y: bottom(area) - SNAP.height - FLOATING_EDGE }
}

export function palettePlace(area: Rectangle): Point {
  return { x: centredAcross(area, PALETTE.width), y: Math.round(area.y + area.height * 0.18) }
}

/** Returns whether enough of a window's upper edge is on a display, so that the user can drag the window. */
export function isInReach(window: Rectangle, displays: Display[]): boolean {
  return displays.some(({ bounds }) => {
    const seen = Math.min(right(window), right(bounds)) - Math.max(window.x, bounds.x)
    return seen >= DRAGGABLE && window.y >= bounds.y && window.y + DRAGGABLE <= bottom(bounds)
  })
}

export function contains(area: Rectangle, point: Point, margin = 0): boolean {
  return (
    point.x >= area.x - margin &&
    point.x <= right(area) + margin &&
    point.y >= area.y - margin &&
    point.y <= bottom(area) + margin
  )
}

/**
 * Converts the place of the menu-bar icon, which the menu-bar agent measures in physical pixels, to points. Their size
 * depends on the display, and the display can only be found by a place in points, so the scale of the primary display
 * serves as a first guess.
 */
export function iconPlaceInPoints(
  rect: Rectangle,
  screen: { primary(): Display; nearest(point: Point): Display },
): Rectangle {
  const guess = screen.primary().scaleFactor || 1
  const display = screen.nearest({ x: Math.round(rect.x / guess), y: Math.round(rect.y / guess) })
  const scale = display.scaleFactor || guess
  return { x: rect.x / scale, y: rect.y / scale, width: rect.width / scale, height: rect.height / scale }
}

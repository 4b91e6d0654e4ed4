// What the browser reports about the user's machine: its display, the pointer, the last input, light or dark, and the network.

import { isDeepStrictEqual } from 'node:util'
import type { Desktop, Display, Point } from '../desktop.ts'
import { displayOf, nearestDisplay } from './geometry.ts'

export interface Surroundings {
  readonly screen: Desktop['screen']
  readonly power: Desktop['power']
  /** Whether the core wants the machine to stay awake. */
  keepsAwake(): boolean
  pointAt(point: Point): void
  arrange(displays: Display[]): void
  setAppearance(appearance: 'light' | 'dark'): void
  setOnline(isOnline: boolean): void
}

interface Changes {
  wakefulness(): void
  displays(): void
  appearance(): void
}

export function createSurroundings(changed: Changes): Surroundings {
  // Gives `primary` and `nearest` a display to work with before the first `arrange`.
  let displays = [displayOf(1440, 900)]
  let pointer: Point = { x: 0, y: 0 }
  let isDark = false
  let isOnline = true
  let lastInputAt = Date.now()
  // Each holder has its own symbol: if two hold the machine awake and one lets go, one reason is
  // left and `keepsAwake` stays true.
  const reasonsToStayAwake = new Set<symbol>()

  return {
    screen: {
      primary: () => displays[0]!,
      all: () => displays,
      nearest: (point) => nearestDisplay(displays, point),
      pointer: () => pointer,
      isDark: () => isDark,
    },
    power: {
      keepAwake() {
        const reason = Symbol('awake')
        reasonsToStayAwake.add(reason)
        changed.wakefulness()
        return () => {
          // A second call finds nothing to delete, so it can't end another holder's reason.
          reasonsToStayAwake.delete(reason)
          changed.wakefulness()
        }
      },
      // Counts whole seconds since the last `pointAt`, rounded down: 59,999 ms gives 59.
      idleSeconds: () => Math.floor((Date.now() - lastInputAt) / 1000),
      isOnline: () => isOnline,
    },
    keepsAwake: () => reasonsToStayAwake.size > 0,

    pointAt({ x, y }) {
      pointer = { x, y }
      lastInputAt = Date.now()
    },
    // The list must not be empty, since its first display becomes the primary one.
    arrange(newDisplays) {
      // Compares by value, so a repeated report of equal displays doesn't call `changed.displays`.
      if (isDeepStrictEqual(displays, newDisplays)) return
      displays = newDisplays
      changed.displays()
    },
    setAppearance(appearance) {
      // Past this line the two differ, so flipping the flag sets it as asked.
      if (isDark === (appearance === 'dark')) return
      isDark = !isDark
      changed.appearance()
    },
    setOnline(now) {
      isOnline = now
    },
  }
}

// Whether somebody is at the computer. What is shown for only a few seconds waits until then.

import { desktop } from '../../../platform/desktop.ts'
import { delay } from '../delay.ts'

/** Somebody who is reading may touch nothing for this long. */
const AWAY_SECONDS = 120
const LOOK_MS = 1000

let isLocked = false

export function watchScreenLock(): void {
  desktop.on('screen-locked', () => {
    isLocked = true
  })
  desktop.on('screen-unlocked', () => {
    isLocked = false
  })
}

export function isScreenLocked(): boolean {
  return isLocked
}

export function isSomebodyThere(awaySeconds = AWAY_SECONDS): boolean {
  return !isLocked && desktop.power.idleSeconds() < awaySeconds
}

export async function somebodyComesBack(): Promise<void> {
  while (!isSomebodyThere()) await delay(LOOK_MS)
}

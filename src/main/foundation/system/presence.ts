// Whether somebody sits in front of the screen, for what shows there for seconds only.

import { desktop } from '../../../platform/desktop.ts'
import { delay } from '../delay.ts'

/** Whoever reads touches nothing for a while. */
const AWAY_SECONDS = 60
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

export function isSomebodyThere(): boolean {
  return !isLocked && desktop.power.idleSeconds() < AWAY_SECONDS
}

export async function somebodyComesBack(): Promise<void> {
  while (!isSomebodyThere()) await delay(LOOK_MS)
}

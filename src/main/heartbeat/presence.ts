import { desktop } from '../../platform/desktop.ts'
import { isScreenLocked } from '../foundation/system/presence.ts'
import { getMainWindow } from '../windows/main-window.ts'
import { isPopoverVisible } from '../windows/popover.ts'

const AWAY_SECONDS = 120

/** Whether the user would notice a message now. Somebody who is reading in Ombrel may touch nothing for a long time. */
export function isUserThere(awaySeconds = AWAY_SECONDS): boolean {
  if (isScreenLocked()) return false
  const isReading = getMainWindow()?.isFocused() || isPopoverVisible()
  return isReading || desktop.power.idleSeconds() < awaySeconds
}

import { isScreenLocked, isSomebodyThere } from '../foundation/system/presence.ts'
import { getMainWindow } from '../windows/main-window.ts'
import { isPopoverVisible } from '../windows/popover.ts'

/** Whether the user would notice a message now. Somebody who is reading in Ombrel may touch nothing for a long time. */
export function isUserThere(awaySeconds?: number): boolean {
  const isReading = getMainWindow()?.isFocused() || isPopoverVisible()
  return isReading ? !isScreenLocked() : isSomebodyThere(awaySeconds)
}

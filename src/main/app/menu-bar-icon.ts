// What a click on the icon in the menu bar opens. The icon belongs to the menu-bar agent, a program beside Ombrel, whose
// link says where it is.

import { desktop } from '../../platform/desktop.ts'
import { number } from '../../shared/untrusted.ts'
import { isRecordingOn } from '../foundation/running-work.ts'
import { dismissFailedStart } from '../recording/pending-start.ts'
import { leaveLiveWindow, showLiveWindow } from '../windows/live-window.ts'
import { togglePopover } from '../windows/popover.ts'
import { iconPlaceInPoints } from '../windows/window-places.ts'

/**
 * Shows the live window during a meeting, and otherwise toggles the popover. To be quick, this doesn't ask the local
 * service: when the next poll finds a meeting, its window replaces the popover.
 */
export function menuBarIconClicked(place: URLSearchParams): void {
  const read = (name: string) => number(place.get(name))
  const icon = { x: read('x'), y: read('y'), width: read('w'), height: read('h') }
  const bounds = icon.width > 0 && icon.height > 0 ? iconPlaceInPoints(icon, desktop.screen) : undefined
  if (isRecordingOn()) {
    showLiveWindow(bounds)
    return
  }
  dismissFailedStart()
  leaveLiveWindow()
  togglePopover(bounds)
}

/*
 * Lets a page open, hide or close the live window and ask about the current screen sharing. Hiding
 * and closing both dismiss a failed start first; they differ in whether the window is kept or
 * destroyed.
 */
import type { LiveRequests } from '../../../shared/contract/live.ts'
import { dismissFailedStart } from '../../recording/pending-start.ts'
import { currentSharing } from '../../recording/speakers/screen-sharing.ts'
import { destroyLiveWindow, hideLiveWindow, showLiveWindow } from '../../windows/live-window.ts'
import type { HandlersOf } from './handlers.ts'

export const liveHandlers: HandlersOf<LiveRequests> = {
  'live:sharing': currentSharing,
  'live:open': () => showLiveWindow(),
  'live:hide': () => {
    dismissFailedStart()
    hideLiveWindow()
  },
  'live:close': () => {
    dismissFailedStart()
    destroyLiveWindow()
  },
}

/*
 * Connects the snap requests to the capture and window modules; the action a page names goes
 * through `text` before it is handled.
 */
import type { SnapRequests } from '../../../shared/contract/snap.ts'
import { text } from '../../../shared/untrusted.ts'
import { handleSnapAction, startSnapCapture } from '../../capture/snap.ts'
import { getSnapPreview } from '../../windows/snap-window.ts'
import type { HandlersOf } from './handlers.ts'

export const snapHandlers: HandlersOf<SnapRequests> = {
  'snap:start': startSnapCapture,
  'snap:info': getSnapPreview,
  'snap:action': (action) => handleSnapAction(text(action)),
}

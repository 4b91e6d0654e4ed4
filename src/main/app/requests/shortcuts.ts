/*
 * Passes its one request straight to `keysHeldByOthers`, whose result becomes the answer.
 */
import type { ShortcutRequests } from '../../../shared/contract/shortcuts.ts'
import { keysHeldByOthers } from '../../foundation/system/global-keys.ts'
import type { HandlersOf } from './handlers.ts'

export const shortcutHandlers: HandlersOf<ShortcutRequests> = {
  'shortcuts:heldByOthers': keysHeldByOthers,
}

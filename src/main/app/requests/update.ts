/*
 * Lets a page read the state of the application's update and relaunch the application for it.
 */
import type { UpdateRequests } from '../../../shared/contract/update.ts'
import { getUpdateState, relaunchForUpdate } from '../updater.ts'
import type { HandlersOf } from './handlers.ts'

export const updateHandlers: HandlersOf<UpdateRequests> = {
  'update:state': getUpdateState,
  'update:relaunch': relaunchForUpdate,
}

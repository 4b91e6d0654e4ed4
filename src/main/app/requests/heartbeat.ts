/*
 * Lets a page read the heartbeat setting and change it with a patch, which is read as a record
 * before `changeHeartbeat` gets it.
 */
import type { HeartbeatRequests } from '../../../shared/contract/heartbeat.ts'
import { record } from '../../../shared/untrusted.ts'
import { readSetting } from '../../foundation/settings.ts'
import { changeHeartbeat } from '../../heartbeat/heartbeat.ts'
import type { HandlersOf } from './handlers.ts'

export const heartbeatHandlers: HandlersOf<HeartbeatRequests> = {
  'heartbeat:get': () => readSetting('heartbeat'),
  'heartbeat:set': (patch) => changeHeartbeat(record(patch)),
}

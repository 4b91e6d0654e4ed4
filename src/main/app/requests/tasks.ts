/*
 * Answers a page's requests to read and change the heartbeat settings, putting each patch through
 * `record` before it is stored.
 */
import type { TaskRequests } from '../../../shared/contract/tasks.ts'
import { record } from '../../../shared/untrusted.ts'
import { getHeartbeatSettings, setHeartbeatSettings } from '../../foundation/settings.ts'
import type { HandlersOf } from './handlers.ts'

export const taskHandlers: HandlersOf<TaskRequests> = {
  'heartbeat:get': () => getHeartbeatSettings(),
  'heartbeat:set': (patch) => setHeartbeatSettings(record(patch)),
}

/*
 * Answers its one request with the result of `getStartupStatus`, without a step between.
 */
import type { StartupRequests } from '../../../shared/contract/startup.ts'
import { getStartupStatus } from '../../service/supervision/startup-status.ts'
import type { HandlersOf } from './handlers.ts'

export const startupHandlers: HandlersOf<StartupRequests> = {
  'startup:status': getStartupStatus,
}

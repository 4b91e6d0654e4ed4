/*
 * Answers the home page's request for its capture numbers with `captureStats`.
 */
import type { HomeRequests } from '../../../shared/contract/home.ts'
import { captureStats } from '../../heartbeat/week-numbers.ts'
import type { HandlersOf } from './handlers.ts'

export const homeHandlers: HandlersOf<HomeRequests> = {
  'home:captureStats': captureStats,
}

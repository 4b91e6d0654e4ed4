/*
 * Holds an empty set of handlers for the tool server requests.
 */
import type { ToolServerRequests } from '../../../shared/contract/tool-servers.ts'
import type { HandlersOf } from './handlers.ts'

export const toolServerHandlers: HandlersOf<ToolServerRequests> = {}

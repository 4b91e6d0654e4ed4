import type { WorkspaceRequests } from '../../../shared/contract/workspaces.ts'
import type { HandlersOf } from './handlers.ts'

export const workspaceHandlers: HandlersOf<WorkspaceRequests> = {}

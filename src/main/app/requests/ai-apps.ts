import type { AiAppRequests } from '../../../shared/contract/ai-apps.ts'
import type { HandlersOf } from './handlers.ts'

export const aiAppHandlers: HandlersOf<AiAppRequests> = {}

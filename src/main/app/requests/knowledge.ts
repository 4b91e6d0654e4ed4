import type { KnowledgeRequests } from '../../../shared/contract/knowledge.ts'
import { getKnowledgeWiki, setKnowledgeWiki } from '../../foundation/settings.ts'
import { hidePaletteWindow } from '../../windows/palette-window.ts'
import type { HandlersOf } from './handlers.ts'
import { record, text } from './untrusted.ts'

export const knowledgeHandlers: HandlersOf<KnowledgeRequests> = {
  'wiki:getCaptureWiki': getKnowledgeWiki,
  'wiki:setCaptureWiki': (input) => setKnowledgeWiki(text(record(input).wiki, 'default')),
  'palette:hide': hidePaletteWindow,
}

import type { KnowledgeRequests } from '../../../shared/contract/knowledge.ts'
import { record, text } from '../../../shared/untrusted.ts'
import { getKnowledgeWiki, setKnowledgeWiki } from '../../foundation/settings.ts'
import { hidePaletteWindow } from '../../windows/palette-window.ts'
import type { HandlersOf } from './handlers.ts'

export const knowledgeHandlers: HandlersOf<KnowledgeRequests> = {
  'wiki:getCaptureWiki': getKnowledgeWiki,
  'wiki:setCaptureWiki': (input) => setKnowledgeWiki(text(record(input).wiki, 'default')),
  'palette:hide': hidePaletteWindow,
}

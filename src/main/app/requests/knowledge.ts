/*
 * Serves the pages that browse and edit the wikis, including their files, entities, graph and
 * journal. Each handler turns the unknown input into plain texts and calls the knowledge module
 * that does the work. Pages and files are addressed by a wiki and a relative path, which `place`
 * reads for all handlers that need both.
 */
import type { KnowledgeRequests } from '../../../shared/contract/knowledge.ts'
import { record, text } from '../../../shared/untrusted.ts'
import { getKnowledgeWiki, setKnowledgeWiki } from '../../foundation/settings.ts'
import { listEntities } from '../../knowledge/entities.ts'
import { knowledgeGraph } from '../../knowledge/entity-links.ts'
import { ensureJournalPage } from '../../knowledge/journal.ts'
import { openWikiFile, readWikiAsset } from '../../knowledge/page-files.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { deleteWikiPage, newWikiPage, readWikiPage, writePageBody } from '../../knowledge/pages.ts'
import { createWiki, listWikiNames } from '../../knowledge/wikis.ts'
import { hidePaletteWindow } from '../../windows/palette-window.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * The capture wiki falls back to `default` when no usable name is sent. `wiki:graph` is wrapped so
 * that nothing the page sends reaches `knowledgeGraph` as an argument.
 */
export const knowledgeHandlers: HandlersOf<KnowledgeRequests> = {
  'wiki:list': listWikiPages,
  'wiki:wikis': listWikiNames,
  'wiki:create': (input) => createWiki(text(record(input).name)),
  'wiki:read': (page) => readWikiPage(...place(page)),
  'wiki:asset': (file) => readWikiAsset(...place(file)),
  'wiki:openFile': (file) => openWikiFile(...place(file)),
  'wiki:newPage': (input) => newWikiPage(text(record(input).wiki), text(record(input).title)),
  'wiki:writeBody': (input) => writePageBody(...place(input), text(record(input).body)),
  'wiki:delete': (page) => deleteWikiPage(...place(page)),
  'wiki:getCaptureWiki': getKnowledgeWiki,
  'wiki:setCaptureWiki': (input) => setKnowledgeWiki(text(record(input).wiki, 'default')),
  'wiki:entities': listEntities,
  'wiki:graph': () => knowledgeGraph(),
  'wiki:journalDay': (input) => ensureJournalPage(text(record(input).day)),
  'palette:hide': hidePaletteWindow,
}

/** Where a page lies. */
function place(page: unknown): [wiki: string, relPath: string] {
  // The pair is spread into the calls above, so its order has to match their first two parameters.
  // Both values are plain text here; whether such a path may be opened is not decided in this
  // function.
  const { wiki, relPath } = record(page)
  return [text(wiki), text(relPath)]
}

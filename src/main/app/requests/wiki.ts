/*
 * Answers a page's requests about Knowledge: pages and their properties, links, search, and
 * documents to be added. What a page sends has no known type, so `place`, `readIngest` and
 * `readSource` turn it into typed arguments before other code sees it. Adding a document is the
 * one request that must know which page asked, since progress goes back there.
 */
import type {
  IngestArgs,
  IngestPhase,
  IngestSource,
  SemanticStatus,
  WikiRequests,
} from '../../../shared/contract/wiki.ts'
import { COMMON_WIKI } from '../../../shared/knowledge/page-place.ts'
import { list, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { chooseDecoding } from '../../documents/choose-decoding.ts'
import { ingestDocument } from '../../documents/ingest.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { assistChat } from '../../gateway/models.ts'
import { ensureJournalPage } from '../../knowledge/journal.ts'
import { moveWikiPage } from '../../knowledge/move-page.ts'
import { openWikiFile, readWikiAsset } from '../../knowledge/page-files.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { setWikiFrontmatter, setWikiTags } from '../../knowledge/page-properties.ts'
import { deleteWikiPage, newWikiPage, readWikiPage, writePageBody } from '../../knowledge/pages.ts'
import { listEntities } from '../../knowledge/people-and-projects/entities.ts'
import { knowledgeGraph } from '../../knowledge/people-and-projects/entity-links.ts'
import { captureWiki, createWiki, listWikiNames } from '../../knowledge/wikis.ts'
import { getSemanticStatus } from '../../search/meaning/index-status.ts'
import { setSemanticEnabled } from '../../search/meaning/vector-index.ts'
import { backlinks, linkMentions, mentionsToLink } from '../../search/page-links.ts'
import { renameWikiPage } from '../../search/rename-page.ts'
import { evalRetrieval } from '../../search/search-quality.ts'
import { cleanScope } from '../../search/search-scope.ts'
import { searchWikiPages } from '../../search/wiki-search.ts'
import { pushToPage } from '../../windows/push.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * Handlers that concern one page spread `place(...)` into the first two arguments, so a request
 * carries `wiki` and `relPath` beside its other fields, such as `title`. `wiki:linkMention` sends
 * its one page through the same function as `wiki:linkMentions`, but answers whether anything was
 * linked, not how many: a count of 1 gives true, 0 gives false.
 */
export const wikiHandlers: HandlersOf<WikiRequests> = {
  'wiki:list': listWikiPages,
  'wiki:wikis': listWikiNames,
  'wiki:create': (input) => createWiki(text(record(input).name)),
  'wiki:read': (page) => readWikiPage(...place(page)),
  'wiki:asset': (file) => readWikiAsset(...place(file)),
  'wiki:openFile': (file) => openWikiFile(...place(file)),
  'wiki:newPage': (input) => newWikiPage(text(record(input).wiki), text(record(input).title)),
  'wiki:writeBody': (input) =>
    writePageBody(...place(input), text(record(input).body), onlyText(record(input).over)),
  'wiki:delete': (page) => deleteWikiPage(...place(page)),
  'wiki:rename': (input) => renameWikiPage(...place(input), text(record(input).title)),
  'wiki:move': (input) => moveWikiPage(...place(input), text(record(input).toWiki)),
  'wiki:setTags': (input) => setWikiTags(...place(input), texts(record(input).tags)),
  'wiki:setFrontmatter': (input) => {
    // The patch may hold any keys, so these are kept as sent. Each value is read as text.
    const patch = Object.entries(record(record(input).patch)).map(([key, value]) => [key, text(value)])
    return setWikiFrontmatter(...place(input), Object.fromEntries(patch))
  },
  'wiki:backlinks': (page) => backlinks(...place(page)),
  'wiki:unlinkedMentions': (page) => mentionsToLink(...place(page)),
  'wiki:linkMention': async (input) => (await linkMentions([place(input)], text(record(input).title))) > 0,
  'wiki:linkMentions': (input) => {
    const { pages, title } = record(input)
    // `map` also passes an index, which does no harm because `place` takes only one argument.
    return linkMentions(list(pages).map(place), text(title))
  },
  'wiki:search': (input) => {
    const { query, scope } = record(input)
    // The scope goes through `record` and then `cleanScope`, so the search gets a scope in the
    // form it expects.
    return searchWikiPages(text(query), cleanScope(record(scope)))
  },
  'wiki:evalRetrieval': evalRetrieval,
  'wiki:getCaptureWiki': captureWiki,
  'wiki:setCaptureWiki': (input) => changeSettings({ knowledgeWiki: text(record(input).wiki, COMMON_WIKI) }),
  'wiki:entities': listEntities,
  'wiki:graph': () => knowledgeGraph(),
  'wiki:journalDay': (input) => ensureJournalPage(text(record(input).day)),
  'wiki:ingest': {
    forPage(page, args) {
      // Sends each phase only to the page that asked. Another open page gets nothing, even though
      // the new document shows up in its list too.
      const onPhase = (phase: IngestPhase) => pushToPage(page, 'wiki:ingest-progress', phase)
      // `readIngest` runs before `ingestDocument`, so a request with an unknown source fails
      // before any phase is reported.
      return ingestDocument(readIngest(args), {
        chat: assistChat,
        isTitleTyped: true,
        onPhase,
        chooseDecoding,
      })
    },
  },
  'wiki:semanticStatus': getSemanticStatus,
  'wiki:setSemantic': (input) => chooseSemanticSearch(record(input).enabled === true),
}

function chooseSemanticSearch(enabled: boolean): SemanticStatus {
  // The choice is stored as well as applied, because the next start of the application reads this
  // setting to decide whether to switch semantic search on. The handler passes true only for
  // exactly `true`; anything else, a missing field included, switches it off.
  changeSettings({ semanticSearch: { enabled } })
  return setSemanticEnabled(enabled)
}

/** Reads where a page is: its wiki, and its path there. */
function place(page: unknown): [wiki: string, relPath: string] {
  // Only reads the two fields. Whether such a page exists, or may be opened, is left to the
  // function that receives them.
  const { wiki, relPath } = record(page)
  return [text(wiki), text(relPath)]
}

/**
 * Builds the arguments field by field, so anything else that the page sent is dropped.
 */
function readIngest(sent: unknown): IngestArgs {
  const { source, wiki, attachments } = record(sent)
  return {
    source: readSource(record(source)),
    wiki: text(wiki),
    attachments: list(attachments).map((attachment) => {
      const { dataUrl, path, caption } = record(attachment)
      // These three go through `onlyText` and not `text`, so that a field which was not sent isn't
      // taken for one that was sent empty.
      return { dataUrl: onlyText(dataUrl), path: onlyText(path), caption: onlyText(caption) }
    }),
  }
}

/**
 * The field `text` is renamed to `written` here, since it would otherwise hide the imported
 * function `text` that the lines below call.
 */
function readSource({ kind, path, text: written, title }: Record<string, unknown>): IngestSource {
  // Comparing `kind` also narrows its type, which is what lets it be returned as part of an
  // `IngestSource`.
  if (kind === 'file') return { kind, path: text(path) }
  if (kind === 'text') return { kind, text: text(written), title: onlyText(title) }
  // Reached for a missing source too: its `kind` is undefined and matches neither case.
  throw new Error('Unknown ingest source.')
}

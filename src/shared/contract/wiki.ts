// Knowledge pages and the search.

import type { CaptureVia } from '../knowledge/capture-vias.ts'
import type { KnowledgeScope } from './meetings.ts'

/** A person, project or thing that has a page in a wiki. */
export interface KnowledgeEntity {
  wiki: string
  relPath: string
  name: string
  aliases: string[]
  kind: 'person' | 'project'
}

export interface WikiPageMeta {
  wiki: string
  /** "wiki" for pages that the user or Ombrel wrote; "raw/" and a type, as in "raw/doc", for what was imported or recorded. */
  section: string
  /** The path of the file inside the wiki's folder, with slashes. */
  relPath: string
  title: string
  /** When the page last changed, in milliseconds. */
  mtime: number
  /** For the page of a meeting: when the meeting began, in milliseconds. */
  heldAt?: number
  source?: string
  via?: CaptureVia
  tags?: string[]
  /** The page may repeat what is in the user's mail. */
  quotesMail?: true
  /** The assistant has saved what somebody else may have written, such as an answer from the web. */
  quotesOthers?: true
  /** Where the page was before another program renamed or moved its file. */
  movedFrom?: PagePlace
}

/** A page that matches a search. */
export interface WikiSearchHit extends WikiPageMeta {
  /** The text around the match. */
  snippet: string
  /** Where the word that matched stands in the snippet; its length is 0 when there is none to mark. */
  matchStart: number
  matchLen: number
  /** How often the searched words occur in the page; 0 if the page was found by its meaning. */
  hits: number
  /** The page contains none of the words. It is among the nearest in meaning, which may still be far away. */
  isOnlyNear?: true
}

/** Where a page lies. */
export interface PagePlace {
  wiki: string
  relPath: string
}

/** People and projects, and the latest pages that mention them. */
export interface KnowledgeGraph {
  /** The id is the page's place, "<wiki>/<relPath>". `mtime` is 0 for people and projects. */
  nodes: {
    id: string
    title: string
    kind: 'person' | 'project' | 'meeting' | 'journal' | 'doc'
    mtime: number
  }[]
  /** Each link leads from a page to a person or project that it mentions. */
  links: { source: string; target: string }[]
}

/** Whether pages can be searched, and how far the search by meaning is. */
export interface SemanticStatus {
  enabled: boolean
  phase: 'off' | 'indexing' | 'downloading' | 'ready' | 'error'
  indexedFiles: number
  totalFiles: number
  chunks: number
  /** How many pages must still be read before any search has results. Only set while there are many. */
  unreadPages?: number
  /** How much of the model has been downloaded, in percent. */
  download?: number
  error?: string
}

/** What becomes a page: a file on disk, or a text. */
export type IngestSource = { kind: 'file'; path: string } | { kind: 'text'; text: string; title?: string }

/** A picture for a new page, as a data URL or as a file. */
export interface IngestAttachment {
  dataUrl?: string
  path?: string
  caption?: string
}

export interface IngestArgs {
  source: IngestSource
  wiki: string
  attachments?: IngestAttachment[]
}

/** The new page. */
export type IngestResult = Pick<WikiPageMeta, 'wiki' | 'section' | 'relPath' | 'title' | 'mtime'>

export type IngestPhase = 'extracting' | 'distilling' | 'writing'

/** How well the search finds the pages that the user expects for the questions in their own test list. */
export interface RetrievalReport {
  total: number
  'recall@4': number
  'recall@8': number
  misses: { query: string; got: string[] }[]
  error?: string
}

export interface WikiRequests {
  'wiki:list': () => WikiPageMeta[]
  'wiki:wikis': () => string[]
  'wiki:create': (input: { name: string }) => string
  'wiki:newPage': (input: { wiki: string; title: string }) => string
  /** Fails if the page's body is no longer `over`, the text that the new one is meant to replace. */
  'wiki:writeBody': (input: PagePlace & { body: string; over?: string }) => void
  'wiki:delete': (page: PagePlace) => void
  'wiki:getCaptureWiki': () => string
  'wiki:setCaptureWiki': (input: { wiki?: string }) => void
  'wiki:read': (page: PagePlace) => { content: string }
  'wiki:asset': (page: PagePlace) => string
  'wiki:search': (input: { query: string; scope?: KnowledgeScope }) => WikiSearchHit[]
  'wiki:openFile': (page: PagePlace) => void
  'wiki:rename': (input: PagePlace & { title: string }) => void
  'wiki:move': (input: PagePlace & { toWiki: string }) => PagePlace
  /** Null removes a property. Returns all properties that the page has now. */
  'wiki:setFrontmatter': (
    input: PagePlace & { patch: Record<string, string | null> },
  ) => Record<string, string>
  'wiki:setTags': (input: PagePlace & { tags: string[] }) => string[]
  'wiki:backlinks': (page: PagePlace) => WikiSearchHit[]
  'wiki:unlinkedMentions': (page: PagePlace) => WikiSearchHit[]
  /** Turns a mention of a title into a link. Returns false if the page doesn't mention the title any more. */
  'wiki:linkMention': (input: PagePlace & { title: string }) => boolean
  /**
   * Turns the mentions of a title in several pages into links, or changes none of them if it fails. Returns how many pages still
   * mentioned the title.
   */
  'wiki:linkMentions': (input: { pages: PagePlace[]; title: string }) => number
  'wiki:entities': () => KnowledgeEntity[]
  'wiki:graph': () => KnowledgeGraph
  /** The journal page of a day (YYYY-MM-DD, or today if absent). If the day has no page yet, one is made. */
  'wiki:journalDay': (input?: { day?: string }) => PagePlace
  'wiki:semanticStatus': () => SemanticStatus
  'wiki:setSemantic': (input: { enabled: boolean }) => SemanticStatus
  'wiki:evalRetrieval': () => RetrievalReport
  'wiki:ingest': (args: IngestArgs) => IngestResult
}

export interface WikiEvents {
  /** Pages were added, removed or changed, other than by what the user types in a page. */
  'wiki:changed': []
  'wiki:semantic-status': [status: SemanticStatus]
  'wiki:ingest-progress': [phase: IngestPhase]
}

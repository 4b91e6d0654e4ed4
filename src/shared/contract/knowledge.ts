// Knowledge pages, search, snaps and the palette.

import type { CaptureVia } from '../capture-vias.ts'
import type { KnowledgeScope } from './meetings.ts'

/** A person, project or thing that has a page in a wiki. */
export interface KnowledgeEntity {
  wiki: string
  relPath: string
  name: string
  aliases: string[]
}

export interface WikiPageMeta {
  wiki: string
  /** "wiki" for pages that the user or Ombrel wrote, "raw/" and a type for what was taken in, as in "raw/doc". */
  section: string
  /** From the wiki's folder on, with slashes. */
  relPath: string
  title: string
  /** When it last changed, in milliseconds. */
  mtime: number
  source?: string
  via?: CaptureVia
  tags?: string[]
}

/** A page that matches a search. */
export interface WikiSearchHit extends WikiPageMeta {
  /** The text around the match. */
  snippet: string
  /** Where the word that matched stands in the snippet; both 0 when there is none to mark. */
  matchStart: number
  matchLen: number
}

export interface KnowledgeRequests {
  'wiki:list': () => WikiPageMeta[]
  'wiki:wikis': () => string[]
  'wiki:create': (input: { name: string }) => string
  'wiki:newPage': (input: { wiki: string; title: string }) => string
  'wiki:writeBody': (input: { wiki: string; relPath: string; body: string }) => void
  'wiki:delete': (page: { wiki: string; relPath: string }) => void
  'wiki:getCaptureWiki': () => string
  'wiki:setCaptureWiki': (input: { wiki?: string }) => void
  'wiki:read': (page: { wiki: string; relPath: string }) => { content: string }
  'wiki:asset': (page: { wiki: string; relPath: string }) => string
  'wiki:search': (input: { query: string; scope?: KnowledgeScope }) => WikiSearchHit[]
  'wiki:openFile': (page: { wiki: string; relPath: string }) => void
  'snap:start': () => void
  'palette:hide': () => void
}

export interface KnowledgeEvents {
  /** A message for the chat: text, or text with pictures as data URLs. */
  'snap:ask': [ask: string | { text: string; images?: string[] }]
  'palette:openPage': [page: { wiki: string; relPath: string }]
}

// Knowledge pages, search, snaps and the palette.

/** A person, project or thing that has a page in a wiki. */
export interface KnowledgeEntity {
  wiki: string
  relPath: string
  name: string
  aliases: string[]
}

export interface KnowledgeRequests {
  'wiki:getCaptureWiki': () => string
  'wiki:setCaptureWiki': (input: { wiki?: string }) => void
  'wiki:read': (page: { wiki: string; relPath: string }) => { content: string }
  'wiki:asset': (page: { wiki: string; relPath: string }) => string
  'wiki:search': (input: { query: string }) => { wiki: string; relPath: string; title: string }[]
  'wiki:openFile': (page: { wiki: string; relPath: string }) => void
  'snap:start': () => void
  'palette:hide': () => void
}

export interface KnowledgeEvents {
  /** A message for the chat: text, or text with pictures as data URLs. */
  'snap:ask': [ask: string | { text: string; images?: string[] }]
  'palette:openPage': [page: { wiki: string; relPath: string }]
}

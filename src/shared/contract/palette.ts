// The command palette.

import type { PagePlace, WikiSearchHit } from './wiki.ts'

/**
 * Picked from the wiki's search hit, so a field whose type changes there changes here too.
 */
export type PaletteResult = Pick<WikiSearchHit, 'wiki' | 'relPath' | 'title' | 'section' | 'snippet'>

/**
 * The place's fields stand beside `kind`, not in an object of their own.
 */
export type PaletteAction =
  { kind: 'snap' | 'clipboard' } | { kind: 'ask'; query?: string } | ({ kind: 'open' } & PagePlace)

export interface PaletteRequests {
  'palette:search': (query: string) => PaletteResult[]
  'palette:action': (action: PaletteAction) => void
  'palette:hide': () => void
}

export interface PaletteEvents {
  'palette:show': []
  'palette:openPage': [page: PagePlace]
}

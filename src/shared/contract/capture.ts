// Snaps (pictures of a part of the screen), and the command palette.

import type { PagePlace, WikiSearchHit } from './wiki.ts'

/** The screenshot that waits for an answer. */
export interface SnapPreview {
  /** A small picture as a data URL. */
  thumb: string
  width: number
  height: number
}

export type SnapAction = 'cancel' | 'copy' | 'memory' | 'ask'

export type PaletteResult = Pick<WikiSearchHit, 'wiki' | 'relPath' | 'title' | 'section' | 'snippet'>

export type PaletteAction =
  { kind: 'snap' | 'clipboard' } | { kind: 'ask'; query?: string } | ({ kind: 'open' } & PagePlace)

export interface CaptureRequests {
  'snap:start': () => void
  /** What the snap window shows; null while no screenshot waits. */
  'snap:info': () => SnapPreview | null
  'snap:action': (action: SnapAction) => void
  'palette:search': (query: string) => PaletteResult[]
  'palette:action': (action: PaletteAction) => void
  'palette:hide': () => void
}

export interface CaptureEvents {
  /** A message for the chat: text, or text with pictures as data URLs. */
  'snap:ask': [ask: string | { text: string; images?: string[] }]
  'snap:show': [preview: SnapPreview]
  'palette:show': []
  'palette:openPage': [page: PagePlace]
}

// Snaps: pictures of a part of the screen.

/** The screenshot that waits for an answer. */
export interface SnapPreview {
  /** A small picture as a data URL. */
  thumb: string
  width: number
  height: number
}

export type SnapAction = 'cancel' | 'copy' | 'memory' | 'ask'

export interface SnapRequests {
  'snap:start': () => void
  /** What the snap window shows; null while no screenshot waits. */
  'snap:info': () => SnapPreview | null
  'snap:action': (action: SnapAction) => void
}

export interface SnapEvents {
  /** A message for the chat: text, or text with pictures as data URLs. */
  'snap:ask': [ask: string | { text: string; images?: string[] }]
  'snap:show': [preview: SnapPreview]
}

// The notice that asks whether everybody agrees to be recorded.

import type { RecordingSource } from './recording.ts'

/** What the consent notice shows: a recording that waits for the user's consent, or one that another program has started. */
export type ConsentPayload =
  | { mode: 'pending'; title: string; source?: RecordingSource }
  | { mode: 'external'; title: string; sessionId: string }

export interface ConsentRequests {
  'consent:info': () => ConsentPayload | null
  'consent:decide': (ok: boolean, options?: { everyTime?: boolean }) => void
  'consent:endRecording': (id: string) => void
}

export interface ConsentEvents {
  'consent:payload': [payload: ConsentPayload]
}

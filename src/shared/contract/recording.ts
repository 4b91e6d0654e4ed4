// The running recording and the live meeting window.

export interface ActiveSession {
  id: string
  title: string
  startedAt?: string
  language?: string
  systemAudioOk?: boolean
}

/** The state of the recording, pushed whenever it changes. */
export interface RecordingUpdate {
  state: { recording: boolean; session?: ActiveSession }
}

export interface RecordingNotice {
  /** A sentence for the user. */
  text: string
  meetingId?: string
  action?: 'knowledge' | 'settings' | 'network'
}

/** What the consent notice shows: a start that waits for the user, or a recording that began elsewhere. */
export type ConsentPayload =
  { mode: 'pending'; title: string; source?: string } | { mode: 'external'; title: string; sessionId: string }

export interface RecordingRequests {
  'recording:stop': (id: string) => void
  'live:open': () => void
  'consent:info': () => ConsentPayload | null
}

export interface RecordingEvents {
  'recording:update': [update: RecordingUpdate]
  'recording:notice': [notice: RecordingNotice]
  'consent:payload': [payload: ConsentPayload]
}

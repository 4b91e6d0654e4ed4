// The window beside a running meeting.

/** Who shares their screen in the running meeting, if the meeting application shows it. */
export interface LiveSharing {
  sessionId: string
  on: boolean
  /** The name of the person who shares; empty if unknown. */
  who: string
  /** Ombrel has the permission to read the labels in the meeting application. */
  axAvailable: boolean
}

export interface LiveRequests {
  'live:open': () => void
  'live:hide': () => void
  'live:close': () => void
  'live:sharing': () => LiveSharing | null
}

export interface LiveEvents {
  'live:sharing': [sharing: LiveSharing]
  /** The window has been put away while nothing was being recorded. Its page finishes what it shows, and closes. */
  'live:leave': []
}

// The figures of the screen "Home".

/** What was captured in the last seven days. */
export interface CaptureStats {
  meetings: number
  dictations: number
  journalEntries: number
}

export interface HomeRequests {
  'home:captureStats': () => CaptureStats
}

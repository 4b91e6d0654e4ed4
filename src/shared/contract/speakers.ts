// How the names of speakers are found.

/** What Ombrel can see of the windows of a meeting application. */
export interface MeetingAppWindows {
  windows: number
  /** The number of windows according to the system, which tells it without a permission. */
  onScreen?: number
  minimized: number
  /** How many windows reveal almost nothing of their content. */
  collapsed: number
  /** How many elements could be read in the windows. */
  nodes: number
  titles: string[]
}

/** Why Ombrel finds the names of speakers, or doesn't. */
export interface SpeakerDiagnosis {
  /** The file with all text that was read in the meeting application's windows. */
  path: string
  /** The running meeting applications. */
  running: string[]
  /** The windows by the identifiers of their applications. */
  windows: Record<string, MeetingAppWindows>
  lines: number
  markerLines: string[]
  /** Who was recently marked as speaking. */
  names: string[]
  /** A sentence for the user. */
  verdict: string
}

export interface SpeakerRequests {
  'speakers:diagnose': () => SpeakerDiagnosis
}

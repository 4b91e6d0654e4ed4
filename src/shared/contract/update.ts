// Updates of the application.

export interface UpdateState {
  phase: 'idle' | 'downloading' | 'staging' | 'ready' | 'error'
  /** The running version. */
  current: string
  /** The version that is being downloaded, staged or ready. */
  version?: string
  error?: string
  /** A path on the product's web site. */
  notesUrl?: string
}

export type RelaunchStatus = 'not-ready' | 'deferred' | 'staging' | 'quitting'

export interface UpdateRequests {
  'update:state': () => UpdateState
  'update:relaunch': () => { status: RelaunchStatus }
}

export interface UpdateEvents {
  'update:state': [state: UpdateState]
}

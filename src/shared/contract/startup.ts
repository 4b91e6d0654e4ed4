// How far the start of the application is.

export interface StartupStatus {
  complete: boolean
  /** Present only if the start has failed. */
  error?: string
}

export interface StartupRequests {
  'startup:status': () => StartupStatus
}

export interface StartupEvents {
  'startup-changed': [status: StartupStatus]
}

// The local service, which records and transcribes, and the account that it works for.

export interface LocalServiceStatus {
  reachable: boolean
  /** The local service was started a moment ago and doesn't answer yet. */
  isStarting?: true
  baseUrl?: string
  pid?: number
  error?: string
}

export interface Identity {
  signedIn: boolean
  userId?: string
  email?: string
}

export interface DaemonRequests {
  'daemon:status': () => LocalServiceStatus
  'daemon:identity': () => Identity
  'daemon:restart': () => void
}

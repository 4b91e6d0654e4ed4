// Google Workspace.

export interface GoogleStatus {
  signedIn: boolean
  services: string[]
}

export interface GoogleRequests {
  'google:status': () => GoogleStatus
  'google:proxy': () => string
  'google:setProxy': (proxy: string) => void
}

// The application itself: start-up, the local service, updates, windows.

export interface StartupStatus {
  complete: boolean
  /** Present only if the start has failed. */
  error?: string
}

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

/** What the Tools & Agents dialog has to know to complete a hand-off to an agent. */
export interface HandoffContext {
  meetingId: string
  meetingTitle: string
  /** What the application is asked to do. */
  prompt: string
}

export interface SystemRequests {
  'startup:status': () => StartupStatus
  'daemon:status': () => LocalServiceStatus
  'daemon:identity': () => Identity
  'daemon:restart': () => void
  'update:state': () => UpdateState
  'update:relaunch': () => { status: RelaunchStatus }
  'onboarding:complete': () => void
  'onboarding:isNeededAgain': () => boolean
  'win:focusMain': () => void
  /** Whether the main window shows the chat now. */
  'win:setChatShown': (isShown: boolean) => void
  'win:openMeeting': (id: string) => void
  'win:openHandoff': (context: HandoffContext) => void
  'win:hidePopover': () => void
  'win:setPopoverHeight': (height: number) => void
  /** Ombrel's keyboard shortcuts that don't work in other applications because another program uses them. */
  'shortcuts:heldByOthers': () => string[]
  'clipboard:write': (text: string) => void
  'bot:openUrl': (url: string) => void
  'bot:openTerminal': () => void
  'bot:revealLog': (path?: string) => void
}

export interface SystemEvents {
  'startup-changed': [status: StartupStatus]
  /** The account or its connections have changed, or the local service has started or stopped answering. */
  'connections-changed': []
  'update:state': [state: UpdateState]
  'open-chat': []
  'chat-preset': [text: string]
  'open-shared': []
  'open-meeting': [id: string]
  'open-meeting-share': [id: string]
  'open-handoff': [context: HandoffContext]
  'team:join-link': [token: string]
}

// Stored meetings: lists, one meeting, its minutes and its action items.

export interface MeetingListItem {
  id: string
  title: string
  startedAt: string
  endedAt?: string
  status: string
  language?: string
  alsoSpoken?: string[]
  summaryLanguage?: string
  wiki?: string
  participants: string[]
  /** The meeting's folder on this machine. */
  folder: string
  mode?: string
  kind?: 'note'
  hasTranscript: boolean
  summaryState: 'none' | 'draft' | 'ready' | 'tooShort'
  preview?: string
  /** How many invitees the notes could be sent to. */
  invited?: number
  notesDismissed?: true
  notesShared?: true
}

export interface OpenAction {
  meetingId: string
  meetingTitle: string
  startedAt?: string
  text: string
  key: string
}

/** What was captured in the last seven days. */
export interface CaptureStats {
  meetings: number
  dictations: number
  journalEntries: number
}

export interface MeetingRequests {
  'meetings:list': (limit?: number) => MeetingListItem[]
  'meetings:openActions': () => OpenAction[]
  'meetings:setActionChecked': (input: { id: string; key: string; checked: boolean }) => void
  'meetings:saveMinutes': (input: { filename?: string; content: string }) => { saved: boolean }
  'home:captureStats': () => CaptureStats
  'dialog:pickFiles': () => string[]
}

export interface MeetingEvents {
  'meetings:summaryUpdated': [meeting: { id: string }]
}

// The banner window, the calendar, the vocabulary and dictation.

export type BannerPayload =
  | { kind: 'meeting'; app: string }
  | { kind: 'reminder'; title: string; text: string }
  | { kind: 'calendar'; title: string; participants: string[]; meetingUrl?: string }
  | { kind: 'notes'; meetingId: string; title: string; count: number }

export interface CalendarEvent {
  id?: string
  title: string
  /** A date and time with its offset, or a bare date for a whole day. */
  startISO: string
  endISO?: string
  location?: string
  meetingUrl?: string
  allDay: boolean
  attendees?: string[]
  calendarName?: string
}

export interface UpcomingResult {
  source: 'off' | 'apple' | 'google'
  events: CalendarEvent[]
  /** A sentence for the user, or "not_connected". */
  error?: string
  /** The source answered, but no event could be read from it. */
  unparsed?: true
}

export type DictationMode = 'fix' | 'ask' | 'translate'

export interface DictationRequests {
  'banner:info': () => BannerPayload
  'banner:openChat': () => void
  'banner:openNotes': () => void
  'calendar:upcoming': () => UpcomingResult
  'calendar:record': (input: { title: string; meetingUrl?: string }) => {
    ok: boolean
    cancelled?: boolean
    error?: string
  }
  'dictation:setInteractive': (interactive: boolean) => void
  'dictation:trigger': (mode: DictationMode) => void
}

export interface DictationEvents {
  'banner:payload': [payload: BannerPayload]
}

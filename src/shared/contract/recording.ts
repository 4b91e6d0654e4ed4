// The running recording and the live meeting window.

import type { TranscriptSegment } from './meetings.ts'

export type MeetingType = 'general' | 'one_on_one' | 'interview' | 'sales' | 'standup' | 'memo'

/** Who asked for a recording. */
export type RecordingSource = 'popover' | 'setup' | 'shortcut' | 'banner' | 'calendar' | 'assistant'

export interface RecordingStartOptions {
  title?: string
  /** The code of the main spoken language. */
  language?: string
  /** The wiki that the meeting goes to. */
  wiki?: string
  /** Codes of further spoken languages; the first two count. */
  alsoSpoken?: string[]
  summaryLanguage?: string
  meetingType?: MeetingType
  source?: RecordingSource
}

/** A start under way, or one that has just failed: what the live window shows before there is a session. */
export interface StartShell {
  title: string
  /** What the start waits for. */
  note?: string
  /** Why it failed, for the user. */
  error?: string
}

export interface RecordingHealthFlags {
  /** Nothing was heard since the beginning. */
  noAudio: boolean
  /** Something was heard, but nothing new for a while. */
  stalled: boolean
  /** The local service does not answer. */
  daemonLost: boolean
}

export interface ActiveSession {
  id: string
  title: string
  startedAt?: string
  language?: string
  systemAudioOk?: boolean
  /** Absent while unknown. */
  micOk?: boolean
  /** Why the microphone is missing: taken or broken, or not allowed. */
  micIssue?: 'unavailable' | 'permission'
  health?: RecordingHealthFlags
  /** The names of speakers are wanted, but what reads them off the meeting's window doesn't work. */
  namesMissing?: boolean
  /** When the recording ends by itself, because nobody speaks; in milliseconds since the epoch. */
  silenceWrapAt?: number
}

/** The state of the recording, pushed whenever it changes. */
export interface RecordingUpdate {
  state: { recording: boolean; session?: ActiveSession; starting?: StartShell }
  /** The transcript so far. */
  segments: TranscriptSegment[]
}

/** What is being said right now: one line for each audio channel with words that are not final yet. */
export interface LiveInterim {
  sessionId: string
  lines: { channel: number; text: string }[]
}

/** A passage of a document that the user handed to the meeting. */
export interface SessionDocHit {
  /** The file's name. */
  doc: string
  text: string
  score: number
}

/** What is read off the meeting's screen while it is recorded. */
export interface ScreenTextState {
  sessionId: string
  on: boolean
  /** Looks taken. */
  frames: number
  /** Lines kept. */
  lines: number
  /** The title of the window that is read, else its application's name. */
  window?: string
  /** No meeting application was on screen: the window in front was read. */
  frontWindow?: boolean
  /** The user lets the window in front be read in this meeting. */
  allowFront?: boolean
  /** The last look found no window to read. */
  idle?: boolean
  /** Every look so far took too long. */
  warming?: boolean
  /** A sentence for the user. */
  error?: string
  lastAt?: string
  needsPermission?: boolean
}

/** Who shares the screen in the running meeting, as far as its application shows it. */
export interface LiveSharing {
  sessionId: string
  on: boolean
  /** Empty when unknown. */
  who: string
  /** Ombrel may look at the meeting application's labels. */
  axAvailable: boolean
}

/** What the windows of a meeting application show to Ombrel. */
export interface MeetingAppWindows {
  windows: number
  /** As the system counts them, which it does without a permission. */
  onScreen?: number
  minimized: number
  /** Those that show almost nothing of their content. */
  collapsed: number
  /** The elements that could be read in them. */
  nodes: number
  titles: string[]
}

/** Why the names of speakers show or don't. */
export interface SpeakerDiagnosis {
  /** The file with what the meeting application's window says. */
  path: string
  /** The running meeting applications. */
  running: string[]
  /** By the identifiers of the applications. */
  windows: Record<string, MeetingAppWindows>
  lines: number
  markerLines: string[]
  /** Who was marked as speaking lately. */
  names: string[]
  /** A sentence for the user. */
  verdict: string
}

/** A line of the transcript that may hold a commitment. */
export interface LiveActionInput {
  /** The window's own name for the line. */
  key: string
  text: string
  /** The lines before, as "speaker: text", joined by " / ". */
  prev?: string
  /** "mic" for the user's own microphone. */
  channel: string
  /** By name, as far as it is known. */
  speaker?: string
}

export interface LiveActionSuggestion {
  key: string
  type: 'meeting' | 'remind' | 'todo'
  title: string
  /** "YYYY-MM-DDTHH:MM" on the user's clock. */
  whenISO: string | null
  /** What the user still has to say. */
  missing: 'when'[]
  sourceText: string
  /** Who owes it. */
  owner: 'me' | 'other' | 'unclear'
  forMe: boolean
  /** From 0 to 1. */
  confidence: number
  /** Names in the title that may have been misheard. */
  uncertainTerms: string[]
  speaker: string
}

export interface LiveActionResult {
  ok: boolean
  /** A sentence for the card. */
  message: string
}

export type LiveActionFeedback = 'accepted' | 'edited' | 'dismissed' | 'expired'

export interface RecordingNotice {
  /** A sentence for the user. */
  text: string
  meetingId?: string
  action?: 'knowledge' | 'settings' | 'network'
}

/** What the consent notice shows: a start that waits for the user, or a recording that began elsewhere. */
export type ConsentPayload =
  | { mode: 'pending'; title: string; source?: RecordingSource }
  | { mode: 'external'; title: string; sessionId: string }

export interface RecordingRequests {
  'recording:start': (options: RecordingStartOptions) => { sessionId: string }
  'recording:active': () => ActiveSession | null
  'recording:starting': () => StartShell | null
  'recording:stop': (id: string) => void
  /** Takes silence as speech: the recording goes on. */
  'recording:keepGoing': () => void
  'recording:setLanguage': (id: string, language: string) => void
  /**
   * `known` are the notes that the text was made of, or may have been, the likeliest first. Answers them as they are now,
   * together with what others wrote.
   */
  'recording:saveNotes': (id: string, text: string, known: string[]) => string
  'recording:readNotes': (id: string) => string
  /** Answers the image's path in the meeting's folder. */
  'recording:saveNoteImage': (id: string, dataUrl: string) => string
  'recording:noteImage': (id: string, path: string) => string
  'recording:attachDocs': (id: string, paths: string[]) => void
  'recording:searchDocs': (id: string, question: string) => SessionDocHit[]
  'live:open': () => void
  'live:hide': () => void
  'live:close': () => void
  'consent:info': () => ConsentPayload | null
  'consent:decide': (ok: boolean, options?: { everyTime?: boolean }) => void
  'consent:endRecording': (id: string) => void
  /** Posts the meeting's wrap-up into the chat, once, and opens it there unless the main window is to stay as it is. */
  'recording:wrapUpToChat': (id: string, options?: { staysHere?: boolean }) => void
  'live:sharing': () => LiveSharing | null
  'screenText:state': (id: string) => ScreenTextState
  'screenText:set': (id: string, on: boolean) => ScreenTextState
  /** Asks for the permission to read the screen, and begins once it is granted. */
  'screenText:allow': (id: string) => ScreenTextState
  /** Lets the window in front be read while no meeting application is on screen. */
  'screenText:front': (id: string, allow: boolean) => ScreenTextState
  'speakers:diagnose': () => SpeakerDiagnosis
  'liveActions:detect': (line: LiveActionInput) => LiveActionSuggestion | null
  'liveActions:run': (suggestion: LiveActionSuggestion) => LiveActionResult
  'liveActions:feedback': (input: {
    feedback: LiveActionFeedback
    s: LiveActionSuggestion
    finalTitle?: string
  }) => void
}

export interface RecordingEvents {
  'recording:update': [update: RecordingUpdate]
  'recording:interim': [interim: LiveInterim]
  /** Nobody has spoken for long: the live window ends the meeting. */
  'recording:autoEnd': [meeting: { id: string }]
  'recording:notice': [notice: RecordingNotice]
  /** Another window stores these notes. */
  'recording:notesChanged': [notes: { id: string; text: string }]
  'consent:payload': [payload: ConsentPayload]
  'live:sharing': [sharing: LiveSharing]
  'screenText:state': [state: ScreenTextState]
}

// The running recording and the live meeting window.

import type { TranscriptSegment } from './meetings.ts'

export type MeetingType = 'general' | 'one_on_one' | 'interview' | 'sales' | 'standup' | 'memo'

/** Who asked for a recording. */
export type RecordingSource = 'popover' | 'setup' | 'shortcut' | 'banner' | 'calendar' | 'assistant'

export interface RecordingStartOptions {
  title?: string
  /** The code of the main spoken language. */
  language?: string
  /** The wiki in which the meeting's page is filed. */
  wiki?: string
  /** Codes of further spoken languages; the first two count. */
  alsoSpoken?: string[]
  summaryLanguage?: string
  meetingType?: MeetingType
  source?: RecordingSource
}

/** A recording that is being started, or whose start has just failed. The live window shows this until there is a session. */
export interface PendingStart {
  title: string
  /** What the start is waiting for. */
  note?: string
  /** Why the start failed, in words for the user. */
  error?: string
}

export interface RecordingHealthFlags {
  /** Nothing has been heard since the beginning. */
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
  /** Whether the microphone works; absent while unknown. */
  micOk?: boolean
  /** Why the microphone is missing: it is in use or broken, or Ombrel has no permission. */
  micIssue?: 'unavailable' | 'permission'
  health?: RecordingHealthFlags
  /** The user wants the names of speakers, but they can't be read from the window of the meeting application. */
  namesMissing?: boolean
  /** When the recording will end by itself because nobody speaks, in milliseconds since the epoch. */
  silenceWrapAt?: number
}

/** The state of the recording, pushed whenever it changes. */
export interface RecordingUpdate {
  state: { recording: boolean; session?: ActiveSession; starting?: PendingStart }
  /** The transcript so far. */
  segments: TranscriptSegment[]
}

/** What is being said right now: the words of each audio channel that aren't final yet. */
export interface LiveInterim {
  sessionId: string
  lines: { channel: number; text: string }[]
}

/** A passage of a document that the user has added to the meeting. */
export interface SessionDocHit {
  /** The file's name. */
  doc: string
  text: string
  score: number
}

/** How the text on the screen is read during a recording. */
export interface ScreenTextState {
  sessionId: string
  on: boolean
  /** How often the screen was read. */
  frames: number
  /** How many lines of text were kept. */
  lines: number
  /** The title of the window that is read, or the name of its application. */
  window?: string
  /** The front window was read, because no meeting application was on screen. */
  frontWindow?: boolean
  /** The user allows the front window to be read in this meeting. */
  allowFront?: boolean
  /** The last time, there was no window to read. */
  idle?: boolean
  /** So far, reading the screen has always taken too long. */
  warming?: boolean
  /** A sentence for the user. */
  error?: string
  lastAt?: string
  needsPermission?: boolean
}

/** Who shares their screen in the running meeting, if the meeting application shows it. */
export interface LiveSharing {
  sessionId: string
  on: boolean
  /** The name of the person who shares; empty if unknown. */
  who: string
  /** Ombrel has the permission to read the labels in the meeting application. */
  axAvailable: boolean
}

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

/** A line of the transcript that may contain a commitment. */
export interface LiveActionInput {
  /** How the live window identifies the line. */
  key: string
  text: string
  /** The lines before this one, as "speaker: text", joined by " / ". */
  prev?: string
  /** "mic" for the user's own microphone. */
  channel: string
  /** The speaker's name, if known. */
  speaker?: string
}

export interface LiveActionSuggestion {
  key: string
  type: 'meeting' | 'remind' | 'todo'
  title: string
  /** "YYYY-MM-DDTHH:MM" on the user's clock. */
  whenISO: string | null
  /** What the user still has to fill in. */
  missing: 'when'[]
  sourceText: string
  /** Who has to do it. */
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

/** What the consent notice shows: a recording that waits for the user's consent, or one that another program has started. */
export type ConsentPayload =
  | { mode: 'pending'; title: string; source?: RecordingSource }
  | { mode: 'external'; title: string; sessionId: string }

export interface RecordingRequests {
  'recording:start': (options: RecordingStartOptions) => { sessionId: string }
  'recording:active': () => ActiveSession | null
  'recording:starting': () => PendingStart | null
  'recording:stop': (id: string) => void
  /** The recording goes on although nobody speaks. */
  'recording:keepGoing': () => void
  'recording:setLanguage': (id: string, language: string) => void
  /**
   * `known` are the versions of the notes that `text` may be based on, the likeliest first. Returns the notes as they are stored
   * now, including what was written elsewhere.
   */
  'recording:saveNotes': (id: string, text: string, known: string[]) => string
  'recording:readNotes': (id: string) => string
  /** Returns the path of the image inside the meeting's folder. */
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
  /** Posts the meeting's wrap-up to the chat, only once, and shows it there unless `staysHere` is set. */
  'recording:wrapUpToChat': (id: string, options?: { staysHere?: boolean }) => void
  'live:sharing': () => LiveSharing | null
  'screenText:state': (id: string) => ScreenTextState
  'screenText:set': (id: string, on: boolean) => ScreenTextState
  /** Asks the user for the permission to read the screen, and begins once they have granted it. */
  'screenText:allow': (id: string) => ScreenTextState
  /** Allows the front window to be read while no meeting application is on screen. */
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
  /** Nobody has spoken for a long time, so the live window has to end the meeting. */
  'recording:autoEnd': [meeting: { id: string }]
  'recording:notice': [notice: RecordingNotice]
  /** Another window has stored these notes. */
  'recording:notesChanged': [notes: { id: string; text: string }]
  'consent:payload': [payload: ConsentPayload]
  'live:sharing': [sharing: LiveSharing]
  'screenText:state': [state: ScreenTextState]
}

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
}

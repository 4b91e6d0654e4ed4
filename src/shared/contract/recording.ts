// The running recording.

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

export interface RecordingNotice {
  /** A sentence for the user. */
  text: string
  meetingId?: string
  action?: 'knowledge' | 'settings' | 'network'
}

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
  /** Posts the meeting's wrap-up to the chat, only once, and shows it there unless `staysHere` is set. */
  'recording:wrapUpToChat': (id: string, options?: { staysHere?: boolean }) => void
}

export interface RecordingEvents {
  'recording:update': [update: RecordingUpdate]
  'recording:interim': [interim: LiveInterim]
  /** Nobody has spoken for a long time, so the live window has to end the meeting. */
  'recording:autoEnd': [meeting: { id: string }]
  'recording:notice': [notice: RecordingNotice]
  /** Another window has stored these notes. */
  'recording:notesChanged': [notes: { id: string; text: string }]
}

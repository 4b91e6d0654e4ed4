// Stored meetings: lists, one meeting, its minutes and its action items.

import type { HandoffSlots } from '../meetings/handoff.ts'
import type { ModelFailure } from '../model-failure.ts'
import type { MeetingType } from './recording.ts'
import type { Todo } from './tasks.ts'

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
  summaryState: 'none' | 'writing' | 'draft' | 'ready' | 'tooShort'
  preview?: string
  /** How many invitees the notes could be sent to. */
  invited?: number
  notesDismissed?: true
  notesShared?: true
}

/** One utterance. */
export interface TranscriptSegment {
  /** Where it was heard: "mic", "system", "Room", or a name. */
  channel: string
  /** Start and end on the meeting's clock, as in "00:02 – 00:09". */
  time?: string
  text: string
  speaker?: string
}

/** What went wrong with a recording; a meeting without trouble has none. */
export interface MeetingHealth {
  micOnly: boolean
  noMic: boolean
  /** How often the transcript stood still. */
  stalls: number
  endedUnexpectedly: boolean
  /** Ended by itself after a long silence. */
  autoEnded: boolean
  noAudio: boolean
  endedAt?: string
}

/** The summary that counts, of the up to four that a meeting can have. */
export interface ResolvedSummary {
  summary?: string
  actionItems: string[]
  waitingOn: string[]
  followUps: string[]
  remember: string[]
  /** "claude" is the local service's own summary, "deepseek" the one that the core had written. */
  finalizeSource?: 'claude' | 'deepseek'
  handoff?: HandoffSlots
  summaryTooShort?: boolean
  summaryDraft?: boolean
  /** The user has changed it. */
  summaryEdited?: boolean
}

export interface MeetingRecord extends MeetingListItem, ResolvedSummary {
  segments: TranscriptSegment[]
  transcriptRaw: string
  health?: MeetingHealth
  /** What was read from the meeting's screen. */
  screenText?: string
}

export interface MeetingSearchHit {
  id: string
  snippet: string
}

export interface OpenAction {
  meetingId: string
  meetingTitle: string
  startedAt?: string
  text: string
  key: string
}

/** A to-do that was made from an action item. */
export interface PickedTodo {
  id: string
  done: boolean
}

/** What the user did with a meeting's action items; every record is by the items' keys. */
export interface ActionPicks {
  checked: Record<string, true>
  todos: Record<string, PickedTodo>
  /** Held before items were picked: all of them count as open. */
  legacy: boolean
}

/** What questions asked in a meeting are searched in; nothing set means all of the user's knowledge. */
export interface KnowledgeScope {
  wiki?: string
  /** Pages with any of these tags. */
  tags?: string[]
  /** These pages, whatever else is set. */
  pages?: { wiki: string; relPath: string }[]
}

export interface RenameSpeakerResult {
  /** A label such as "Others" got a name, which touches nothing but this meeting's transcript. */
  generic: boolean
  summaryRewritten: boolean
  /** The new spelling holds in all meetings. */
  global: boolean
}

/** How a meeting stands after a look at its minutes. */
export interface FinalizeResult {
  /** Where its summary comes from, as in `ResolvedSummary`; "none" when there is none yet. */
  source: 'claude' | 'deepseek' | 'none'
  /** New minutes were written. */
  generated: boolean
  /** They are a quick draft, and better ones are being written. */
  draft?: true
  /** Nothing was said in the recording, so it was deleted. */
  discarded?: true
  /** Why there are none. */
  reason?: ModelFailure
}

/** How the last meetings of a series were set up, as far as they agree. */
export interface MeetingDefaults {
  type?: MeetingType
  language?: string
  /** How many agreed. */
  times: number
}

/** What was captured in the last seven days. */
export interface CaptureStats {
  meetings: number
  dictations: number
  journalEntries: number
}

export interface MeetingRequests {
  /** The newest first; all of them without a limit. */
  'meetings:list': (limit?: number) => MeetingListItem[]
  'meetings:get': (id: string) => MeetingRecord | null
  'meetings:setTitle': (id: string, title: string) => void
  'meetings:setSummary': (id: string, summary: string) => void
  /** Has minutes written where they are missing; `force` writes them again. */
  'meetings:ensureFinalize': (id: string, options?: { force?: boolean }) => FinalizeResult
  'meetings:search': (input: { query: string }) => MeetingSearchHit[]
  'meetings:delete': (id: string) => void
  'meetings:renameSpeaker': (id: string, from: string, to: string) => RenameSpeakerResult
  'meetings:knowledgeScope': (input: { id: string }) => KnowledgeScope | null
  'meetings:setKnowledgeScope': (input: { id: string; scope: KnowledgeScope }) => void
  'meetings:openActions': () => OpenAction[]
  'meetings:actionState': (id: string) => Record<string, true>
  'meetings:actionPicks': (id: string) => ActionPicks
  'meetings:addActionTodo': (input: { id: string; key: string }) => Todo | null
  'meetings:removeActionTodo': (input: { id: string; key: string }) => void
  'meetings:setActionChecked': (input: { id: string; key: string; checked: boolean }) => void
  'meetings:saveMinutes': (input: { filename?: string; content: string }) => { saved: boolean }
  'home:captureStats': () => CaptureStats
  'habits:meetingDefaults': (title: string) => MeetingDefaults | null
  /** `title` says what they are for. */
  'dialog:pickFiles': (title: string) => string[]
}

export interface MeetingEvents {
  /** There is something new to read or to know of the meeting's summary. */
  'meetings:summaryUpdated': [meeting: { id: string }]
}

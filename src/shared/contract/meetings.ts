// Stored meetings: their list, and the transcript, summary and action items of each.

import type { HandoffSlots } from '../meetings/hand-off.ts'
import type { ModelFailure } from '../model-failure.ts'
import type { Todo } from './todos.ts'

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
  /** Where the words were heard: "mic", "system", "Room", or a name. */
  channel: string
  /** Start and end on the meeting's clock, as in "00:02 – 00:09". */
  time?: string
  text: string
  speaker?: string
}

/** What went wrong with a recording. Absent in meetings without problems. */
export interface MeetingHealth {
  micOnly: boolean
  noMic: boolean
  /** How often the transcript got no new words for a while. */
  stalls: number
  endedUnexpectedly: boolean
  /** The recording ended by itself after a long silence. */
  autoEnded: boolean
  noAudio: boolean
  endedAt?: string
}

/** The summary to show. A meeting can have up to four, of which this is the one that counts. */
export interface ResolvedSummary {
  summary?: string
  actionItems: string[]
  waitingOn: string[]
  followUps: string[]
  remember: string[]
  /** Who wrote the summary: "claude" stands for the local service, "deepseek" for the core with its language model. */
  finalizeSource?: 'claude' | 'deepseek'
  handoff?: HandoffSlots
  summaryTooShort?: boolean
  summaryDraft?: boolean
  /** The user has changed the summary. */
  summaryEdited?: boolean
  /** When only colleagues were there in a meeting with guests, as in "00:00 – 02:10", or "31:10" for all from then on. Other people don't get what was said then. */
  withoutGuests?: string[]
}

/** A meeting without its transcript, which can be long. */
export interface MeetingHead extends MeetingListItem, ResolvedSummary {
  health?: MeetingHealth
  /** The text that was read from the screen during the meeting. */
  screenText?: string
}

export interface MeetingRecord extends MeetingHead {
  segments: TranscriptSegment[]
  transcriptRaw: string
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

/** What the user did with a meeting's action items. Both records have the items' keys as their keys. */
export interface ActionPicks {
  checked: Record<string, true>
  todos: Record<string, PickedTodo>
  /** The meeting is older than the choice of action items, so all of its items count as open. */
  legacy: boolean
}

/** The pages that are searched for questions asked in a meeting. If nothing is set, all of the user's knowledge is searched. */
export interface KnowledgeScope {
  wiki?: string
  /** Pages with any of these tags. */
  tags?: string[]
  /** These pages are always searched, whatever else is set. */
  pages?: { wiki: string; relPath: string }[]
}

export interface RenameSpeakerResult {
  /** A label such as "Others" was replaced by a name, which changes only this meeting's transcript. */
  isOnlyInTranscript: boolean
  /** The name was also replaced in the summary. */
  isInSummary: boolean
  /** The new spelling is used in all meetings. */
  isEverywhere: boolean
}

/** The state of a meeting's summary, after the core has written it if it was missing. */
export interface FinalizeResult {
  /** Who wrote the summary, as in `ResolvedSummary`; "none" if there is none yet. */
  source: 'claude' | 'deepseek' | 'none'
  /** A new summary was written. */
  generated: boolean
  /** The summary is a quick draft, and a better one is being written. */
  draft?: true
  /** Nothing was said in the recording, so it was deleted. */
  discarded?: true
  /** Why there is no summary. */
  reason?: ModelFailure
}

export interface MeetingRequests {
  /** The meetings, newest first. Without a limit, all of them. */
  'meetings:list': (limit?: number) => MeetingListItem[]
  'meetings:get': (id: string) => MeetingRecord | null
  'meetings:head': (id: string) => MeetingHead | null
  'meetings:setTitle': (id: string, title: string) => void
  'meetings:setSummary': (id: string, summary: string) => void
  /** Has the summary written if it is missing; with `force` in any case. */
  'meetings:ensureFinalize': (id: string, options?: { force?: boolean }) => FinalizeResult
  'meetings:search': (input: { query: string }) => MeetingSearchHit[]
  'meetings:delete': (id: string) => void
  'meetings:renameSpeaker': (id: string, from: string, to: string) => RenameSpeakerResult
  'meetings:knowledgeScope': (input: { id: string }) => KnowledgeScope | null
  'meetings:setKnowledgeScope': (input: { id: string; scope: KnowledgeScope }) => void
  'meetings:openActions': () => OpenAction[]
  'meetings:actionState': (id: string) => Record<string, true>
  'meetings:actionPicks': (id: string) => ActionPicks
  /** What the user is called in a meeting; empty if that isn't known. */
  'meetings:userName': (id: string) => string
  'meetings:addActionTodo': (input: { id: string; key: string }) => Todo | null
  'meetings:removeActionTodo': (input: { id: string; key: string }) => void
  'meetings:setActionChecked': (input: { id: string; key: string; checked: boolean }) => void
  'meetings:saveMinutes': (input: { filename?: string; content: string }) => { saved: boolean }
}

export interface MeetingEvents {
  /** The summary, or what is known about it, has changed. */
  'meetings:summaryUpdated': [meeting: { id: string }]
}

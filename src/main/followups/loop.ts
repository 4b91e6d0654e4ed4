// An open loop is a matter that the user will have to come back to: something promised, awaited, due, to prepare or to
// decide. Meetings, the day's chats, mails and to-dos open them; the ledger keeps them.

export const KINDS = ['mine', 'waiting', 'deadline', 'prep', 'decision'] as const

/** The user owes something, somebody owes the user, a date holds, something has to be ready, or a choice is open. */
export type LoopKind = (typeof KINDS)[number]

export type Stakes = 1 | 2 | 3

/** In characters of `what`. */
export const SHORTEST_WHAT = 4
export const LONGEST_WHAT = 140
/** In `who`. */
export const MOST_PEOPLE = 4

interface Matter {
  /** In one line. */
  what: string
  kind: LoopKind
  /** YYYY-MM-DD */
  due?: string
  /** Whether somebody named the date or the reader worked it out. */
  dueSource?: 'stated' | 'inferred'
  /** HH:MM, only together with a date. */
  dueTime?: string
  /** Whether somebody asked for it or committed to it, or only the reader saw that it matters. */
  origin: 'explicit' | 'inferred'
  stakes: Stakes
  /** How sure the reading is, from 0 to 1. */
  confidence: number
}

export interface FollowUpLoop extends Matter {
  /** Eight letters from a to z. */
  id: string
  /** The other people in it; absent when there are none. */
  who?: string[]
  /** Where it was said, oldest first, each source once. */
  evidence: EvidenceRow[]
  status: 'open' | 'done' | 'dropped' | 'parked'
  createdAt: number
  /** When something of substance last changed. */
  updatedAt: number
  /** Each time it was brought up, oldest first. */
  raises: RaiseRow[]
  /** When the user last spoke of it or answered it. */
  touchedAt?: number
  /** The user asked to hear of it again at this moment. */
  snoozedUntil?: number
  closedAt?: number
  closedWhy?: string
  links?: LoopLinks
}

/** The action item or to-do that says the same. */
export interface LoopLinks {
  meetingId?: string
  actionKey?: string
  todoId?: string
}

export interface EvidenceRow {
  /** Such as "meeting:<id>", "day:<date>", "chat:<message or date>", "mail:<thread>" or "todo:<id>". */
  key: string
  /** Names the source for people, such as a meeting's title and day. */
  label: string
  quote?: string
  /** When the source happened. */
  at: number
}

export interface RaiseRow {
  at: number
  /** The local day of `at`. */
  day: string
  /** The slot of the plan that was followed, or "mention". */
  slot: string
  /** In a note of its own, or named by another message of the assistant. */
  channel: 'note' | 'mention'
  /** It would have been said, but nothing was shown. */
  shadow?: true
}

/** What a model found in a text. */
export interface MinedLoop extends Matter {
  who: string[]
  quote?: string
  /** The open loop that it restates, as the model says. */
  sameAs?: string
  /** The key of the part of the text where it stands. */
  source?: string
  /** The number of the meeting's action item. */
  action?: number
}

/** What may become a loop, or add to one: found by a model, taken from a to-do or told in the chat. */
export interface LoopCandidate extends MinedLoop {
  evidence: EvidenceRow
  links?: LoopLinks
}

/** A listed loop that a text shows to be settled. */
export interface ResolvedLoop {
  id: string
  why: string
}

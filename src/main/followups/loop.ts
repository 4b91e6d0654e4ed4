// What an open loop is: a matter that the user will have to come back to, since something was promised, is awaited, is
// due or has to be prepared or decided. Loops are found in meetings, chats, mails and to-dos, and stored in the ledger.

import { todoNow } from '../../shared/tasks/todo-now.ts'

export const KINDS = ['mine', 'waiting', 'deadline', 'prep', 'decision'] as const

/**
 * "mine" is something that the user owes, "waiting" something that others owe the user, "deadline" a date, "prep"
 * something to prepare for a meeting, and "decision" an open choice.
 */
export type LoopKind = (typeof KINDS)[number]

export type Stakes = 1 | 2 | 3

/** Limits for the length of `what`, in characters. */
export const SHORTEST_WHAT = 4
export const LONGEST_WHAT = 140
/** The largest number of people in `who`. */
export const MOST_PEOPLE = 4

interface Matter {
  /** Says in one line what is to be done. */
  what: string
  kind: LoopKind
  /** YYYY-MM-DD */
  due?: string
  /** Whether somebody named the date or the model worked it out. */
  dueSource?: 'stated' | 'inferred'
  /** HH:MM; only loops with a date have a time. */
  dueTime?: string
  /** Whether somebody asked for it or promised it, or the model only concluded that it matters. */
  origin: 'explicit' | 'inferred'
  /** How much it matters, with 3 for the most. */
  stakes: Stakes
  /** How sure the model is, from 0 to 1. */
  confidence: number
}

export interface FollowUpLoop extends Matter {
  /** Eight letters from a to z. */
  id: string
  /** The other people involved; absent when there are none. */
  who?: string[]
  /** Where it was mentioned, the oldest source first. Each source is listed once. */
  evidence: EvidenceRow[]
  status: 'open' | 'done' | 'dropped' | 'parked'
  createdAt: number
  /** When its content or status last changed. */
  updatedAt: number
  /** Each time Ombrel has reminded the user of it, oldest first. */
  raises: RaiseRow[]
  /** When the user last mentioned it or answered a reminder of it. */
  touchedAt?: number
  /** When the user asked to be reminded again. */
  snoozedUntil?: number
  closedAt?: number
  closedWhy?: string
  links?: LoopLinks
  hearsay?: Hearsay
}

/** What is to be done, as one says it now: a to-do may be for "tomorrow". Other loops have the day only in `due`. */
export function matterNow(loop: FollowUpLoop, now = new Date()): string {
  const { what, due, evidence, links, createdAt } = loop
  const { key, at } = evidence[0] ?? { at: createdAt }
  const isTodo = key === `todo:${links?.todoId}`
  return isTodo ? todoNow({ text: what, createdAt: at, dueDate: due }, now) : what
}

/** Another date that a promise of the user has got from a mail, or another text of others. The user is asked whether it is right. */
export interface Hearsay {
  /** Such as "due on 2026-11-16 according to what you told Ombrel on Nov 10". */
  what: string
  /** When Ombrel has learned of it. */
  at: number
}

/** Whether the user has promised this. */
export function isPromise({ origin, kind }: Pick<FollowUpLoop, 'origin' | 'kind'>): boolean {
  return origin === 'explicit' && kind !== 'waiting'
}

/** The action item of a meeting, or the to-do, that is about the same matter. */
export interface LoopLinks {
  meetingId?: string
  actionKey?: string
  todoId?: string
}

export interface EvidenceRow {
  /** Such as "meeting:<id>", "day:<date>", "chat:<message or date>", "mail:<thread>" or "todo:<id>". */
  key: string
  /** A name of the source for people, such as the title and day of a meeting. */
  label: string
  quote?: string
  /** Set for what was said in the chat while the assistant could see the user's mail. */
  quotesMail?: true
  /** When the source happened. */
  at: number
}

/** One reminder of a loop. */
export interface RaiseRow {
  at: number
  /** The local day of `at`. */
  day: string
  /** The occasion, as in `RaisePlan`, or "mention" when the loop was only mentioned. */
  slot: string
  /** Whether this was a note about open loops, or another message of the assistant that mentioned it. */
  channel: 'note' | 'mention'
  /** Set when nothing was shown to the user, since Ombrel was in shadow mode. */
  shadow?: true
}

/** A loop that a model has found in a text. */
export interface FoundLoop extends Matter {
  who: string[]
  quote?: string
  /** The id of the open loop that the model takes for the same matter. */
  sameAs?: string
  /** The key of the part of the text where the model found it. */
  source?: string
  /** The number of the line in the meeting's lists that it comes from. */
  action?: number
}

/** Something that becomes a new loop or is added to an existing one. It comes from a model, a to-do or the chat. */
export interface LoopCandidate extends FoundLoop {
  evidence: EvidenceRow
  links?: LoopLinks
  /** Whether only a mail, or another text of others, may have said this. The minutes of a meeting don't count as that. */
  isHearsay?: boolean
}

/** An open loop that is done according to a text. */
export interface ResolvedLoop {
  id: string
  why: string
}

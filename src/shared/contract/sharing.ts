// Sending a meeting's notes to its invitees and sharing pages with other people.

import type { InterfaceLanguage } from '../interface-language.ts'
import type { Invitee } from '../meetings/invitees.ts'
import type { WikiPageMeta } from './knowledge.ts'

/** What was shared and with whom, as the web site last told it. */
export interface ShareRecord {
  id: string
  /** What was shared: "meeting:" and the meeting's id, or "page:", the wiki, "/" and the page's path. */
  sourceKey: string
  kind: 'page' | 'meeting'
  title: string
  /** E-mail addresses. */
  recipients: string[]
  people: SharePerson[]
  message: string
  /** Recipients have to confirm their address before they can open it. */
  requireVerify: boolean
  /** null when the links work for good. */
  expiresAt: string | null
  updatedAt: string
  /** The notes went out as an e-mail. */
  notesEmail?: true
  /** What that e-mail held; who is added gets the same. */
  sections?: NotesSections
  /** What everybody who has the meeting's recap got besides, and keeps getting unless a target says otherwise. */
  includeNotes?: true
  includeTranscript?: true
}

interface SharePerson {
  email: string
  /** When the invitation went out; null with a `sendError` or when it never did. */
  sentAt: string | null
  sendError: string | null
  openedAt: string | null
  openCount: number
  /** Has Ombrel too. */
  installed: boolean
  /** The person's own link, which works for nobody else. */
  link?: string
}

/** To whom a meeting's notes can be sent, and whether to offer it. */
export interface NotesPlan {
  meetingId: string
  title: string
  /** Who is chosen beforehand. */
  invitees: Invitee[]
  /** Invited to an event that was on at that time; they may have been in another meeting. */
  others: Invitee[]
  /** Who is left out and why, as in "Lotus (a room)". */
  skipped: string[]
  declined: Invitee[]
  /** The user's own company's; null when signed out or with a private address. */
  ownDomain: string | null
  hasSummary: boolean
  lang: InterfaceLanguage
  offer: boolean
  shared?: { count: number; at: string; recipients: string[] }
}

/** What of a meeting goes out. */
export interface NotesSections {
  summary: boolean
  decisions: boolean
  actions: boolean
  followUps: boolean
  /** The user's own notes. */
  notes: boolean
  transcript: boolean
}

export interface NotesSendRequest {
  meetingId: string
  /** E-mail addresses. */
  recipients: string[]
  sections: NotesSections
  message?: string
  /** How the user signs the e-mail. */
  senderName?: string
  /** The language of the e-mail; that of the minutes when absent. */
  lang?: InterfaceLanguage
  copyToSelf: boolean
}

/** Notes that go out in a moment and can be called back until then. */
export interface PendingNotes {
  pendingId: string
  meetingId: string
  /** How many people get them. */
  count: number
  /** In milliseconds since the epoch. */
  sendsAt: number
  /** Too late to call them back. */
  sending?: true
}

/** How sending a meeting's notes ended. */
export type NotesSent = { pendingId: string; meetingId: string } & (
  | { record: ShareRecord; error?: undefined }
  | { record?: undefined; error: string }
)

export type ShareTarget =
  | { kind: 'page'; wiki: string; relPath: string }
  | { kind: 'meeting'; id: string; includeNotes?: boolean; includeTranscript?: boolean }

/** What is absent stays as it is. */
export interface ShareOptions {
  senderName?: string
  message?: string
  requireVerify?: boolean
  /** null when the links work for good. */
  expiresDays?: number | null
}

/** Colleagues whom the user can find by name. */
export interface PeopleFound {
  /** The user's company; null without one. */
  org: string | null
  items: { name: string; email: string }[]
}

/** Whether colleagues find the user by name. */
export interface Discoverable {
  org: string | null
  on: boolean
}

/** What fetching the pages of others has changed. */
export interface SharePullResult {
  added: number
  updated: number
  removed: number
  offline: boolean
}

export interface SharingRequests {
  'notes:getOffer': () => boolean
  'notes:setOffer': (on: boolean) => void
  'notes:plan': (meetingId: string) => NotesPlan
  'notes:dismiss': (meetingId: string) => void
  'notes:send': (request: NotesSendRequest) => PendingNotes
  /** Answers whether it came in time. */
  'notes:cancel': (pendingId: string) => boolean
  'notes:pending': (meetingId: string) => PendingNotes | null
  'share:status': (input: { sourceKey: string }) => ShareRecord | null
  /** All that somebody has, also of what was deleted here since. */
  'share:list': () => ShareRecord[]
  /** What nobody could find here any more to end its share, once this is deleted. */
  'share:goneWith': (input: { target: ShareTarget }) => ShareRecord[]
  'share:send': (input: { target: ShareTarget; recipients: string[]; options: ShareOptions }) => ShareRecord
  /** Gives everybody who has it the page or recap as it is now. */
  'share:update': (input: { target: ShareTarget }) => ShareRecord
  'share:resend': (input: { id: string; email: string }) => ShareRecord
  /** Answers null once nobody has it any more. */
  'share:removeRecipient': (input: { id: string; email: string }) => ShareRecord | null
  'share:revoke': (input: { id: string }) => void
  'share:senderName': () => string
  'share:people': (input: { q: string }) => PeopleFound
  'share:getDiscoverable': () => Discoverable
  'share:setDiscoverable': (input: { on: boolean }) => Discoverable
  'share:pull': () => SharePullResult
  /** Copies a page of somebody else into a wiki of the user's own. */
  'share:copy': (input: { relPath: string; toWiki: string }) => WikiPageMeta
}

export interface SharingEvents {
  'notes:queued': [pending: PendingNotes]
  'notes:cancelled': [pending: PendingNotes]
  'notes:sent': [outcome: NotesSent]
  /** Pages that others share came, changed or went. */
  'share:changed': []
}

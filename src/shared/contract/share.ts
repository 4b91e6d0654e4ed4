// Sharing pages and meetings with other people.

import type { WikiPageMeta } from './wiki.ts'

/** A page or meeting that the user shares, as the web site last described it. */
export interface ShareRecord {
  id: string
  /** What was shared: "meeting:" and the meeting's id, or "page:", the wiki, "/" and the page's path. */
  sourceKey: string
  kind: 'page' | 'meeting'
  title: string
  /** Email addresses. */
  recipients: string[]
  people: SharePerson[]
  message: string
  /** Recipients have to confirm their address before they can open it. */
  requireVerify: boolean
  /** null if the links never expire. */
  expiresAt: string | null
  updatedAt: string
  /** The notes were sent as an email. */
  notesEmail?: true
  /** What the email contained. People who are added later get the same. */
  sections?: NotesSections
  /** What everybody gets in addition to the meeting's recap. This stays so until a `ShareTarget` says otherwise. */
  includeNotes?: true
  includeTranscript?: true
  /** How many pictures of the page the copy has no room for. */
  picturesLeftOut?: number
}

export interface SharePerson {
  email: string
  /** When the invitation was sent; null if it wasn't, or couldn't be. */
  sentAt: string | null
  sendError: string | null
  /** The gateway's answer was lost, so nobody knows whether this person has it. */
  isUnsure?: true
  openedAt: string | null
  openCount: number
  /** Whether this person uses Ombrel too. */
  installed: boolean
  /** The person's own link, which works for nobody else. */
  link?: string
}

/** Which parts of a meeting are sent. */
export interface NotesSections {
  summary: boolean
  decisions: boolean
  actions: boolean
  followUps: boolean
  /** The user's own notes. */
  notes: boolean
  transcript: boolean
}

export type ShareTarget =
  | { kind: 'page'; wiki: string; relPath: string }
  | { kind: 'meeting'; id: string; includeNotes?: boolean; includeTranscript?: boolean }

/** How something is shared. What is absent stays as it is. */
export interface ShareOptions {
  senderName?: string
  message?: string
  requireVerify?: boolean
  /** null if the links never expire. */
  expiresDays?: number | null
}

/** The colleagues who match a name that the user is typing. */
export interface PeopleFound {
  /** The user's company; null without one. */
  org: string | null
  items: { name: string; email: string }[]
}

/** Whether colleagues can find the user by name. */
export interface Discoverable {
  org: string | null
  on: boolean
  /** Nobody is signed in, so the gateway can't tell. */
  isSignedOut?: boolean
}

/** How many pages that other people share have changed here after they were fetched. */
export interface SharePullResult {
  added: number
  updated: number
  removed: number
  offline: boolean
}

export interface ShareRequests {
  'share:status': (input: { sourceKey: string }) => ShareRecord | null
  /** Everything that the user shares, including what they have deleted on this machine since. */
  'share:list': () => ShareRecord[]
  /** The shares that the user could no longer find and end once the target is deleted. */
  'share:goneWith': (input: { target: ShareTarget }) => ShareRecord[]
  'share:send': (input: { target: ShareTarget; recipients: string[]; options: ShareOptions }) => ShareRecord
  /** Sends the present version of a page or recap to everybody who has it. */
  'share:update': (input: { target: ShareTarget }) => ShareRecord
  'share:resend': (input: { id: string; email: string }) => ShareRecord
  /** Returns null once nobody has it any more. */
  'share:removeRecipient': (input: { id: string; email: string }) => ShareRecord | null
  'share:revoke': (input: { id: string }) => void
  'share:senderName': () => string
  'share:people': (input: { q: string }) => PeopleFound
  'share:getDiscoverable': () => Discoverable
  'share:setDiscoverable': (input: { on: boolean }) => Discoverable
  'share:pull': () => SharePullResult
  /** Copies a page that somebody else shares into one of the user's wikis. */
  'share:copy': (input: { relPath: string; toWiki: string }) => WikiPageMeta
}

export interface ShareEvents {
  /** Pages that other people share were added, changed or removed. */
  'share:changed': []
  'open-shared': []
}

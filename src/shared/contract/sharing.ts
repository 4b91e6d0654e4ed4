// Sending a meeting's notes to its invitees and sharing pages with other people.

import type { Invitee } from '../invitees.ts'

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
  invitees: Invitee[]
  /** Who is left out and why, as in "Lotus (a room)". */
  skipped: string[]
  declined: Invitee[]
  /** The user's own company's; null when signed out or with a private address. */
  ownDomain: string | null
  hasSummary: boolean
  lang: 'zh' | 'en'
  offer: boolean
  shared?: { count: number; at: string; recipients: string[] }
}

/** How sending a meeting's notes ended. */
type NotesSent = { pendingId: string; meetingId: string } & (
  | { record: ShareRecord; error?: undefined }
  | { record?: undefined; error: string }
)

export interface SharingRequests {
  'notes:getOffer': () => boolean
  'notes:setOffer': (on: boolean) => void
  'notes:plan': (meetingId: string) => NotesPlan
  'notes:dismiss': (meetingId: string) => void
  'share:status': (input: { sourceKey: string }) => ShareRecord | null
}

export interface SharingEvents {
  'notes:sent': [outcome: NotesSent]
}

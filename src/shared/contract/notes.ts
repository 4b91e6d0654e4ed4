// Sending a meeting's notes to its invitees.

import type { Invitee } from '../meetings/invitees.ts'
import type { NotesSections, ShareRecord } from './share.ts'

/** Who can get a meeting's notes, and whether to offer to send them. */
export interface NotesPlan {
  meetingId: string
  title: string
  /** The people who are selected from the start. */
  invitees: Invitee[]
  /** People who were invited to another event at that time, so they may have been in another meeting. */
  others: Invitee[]
  /** Who can't get the notes and why, as in "Lotus (a room)". */
  skipped: string[]
  declined: Invitee[]
  /** The email domain of the user's company; null if the user is signed out or has a private address. */
  ownDomain: string | null
  hasSummary: boolean
  /** The code of the language in which the notes are written. */
  lang: string
  offer: boolean
  shared?: { count: number; at: string; recipients: string[] }
}

export interface NotesSendRequest {
  meetingId: string
  /** Email addresses. */
  recipients: string[]
  sections: NotesSections
  message?: string
  /** How the user signs the email. */
  senderName?: string
  /** The code of the email's language; if absent, that of the summary. */
  lang?: string
  copyToSelf: boolean
}

/** Notes that will be sent in a moment. Until then the user can cancel them. */
export interface PendingNotes {
  pendingId: string
  meetingId: string
  /** How many people get them. */
  count: number
  /** In milliseconds since the epoch. */
  sendsAt: number
  /** The notes are being sent and can't be cancelled any more. */
  sending?: true
}

/** How sending a meeting's notes ended. */
export type NotesSent = { pendingId: string; meetingId: string } & (
  | { record: ShareRecord; error?: undefined }
  | { record?: undefined; error: string }
)

export interface NotesRequests {
  'notes:getOffer': () => boolean
  'notes:setOffer': (on: boolean) => void
  'notes:plan': (meetingId: string) => NotesPlan
  'notes:dismiss': (meetingId: string) => void
  'notes:send': (request: NotesSendRequest) => PendingNotes
  /** Returns whether the notes could still be cancelled. */
  'notes:cancel': (pendingId: string) => boolean
  'notes:pending': (meetingId: string) => PendingNotes | null
}

export interface NotesEvents {
  'notes:queued': [pending: PendingNotes]
  'notes:cancelled': [pending: PendingNotes]
  'notes:sent': [outcome: NotesSent]
}

// Remembers who has which page or meeting, as the gateway last reported it, so that screens can show it without a
// request.

import type { NotesSections, ShareRecord, ShareTarget } from '../../shared/contract/share.ts'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { hasExpired } from '../../shared/has-expired.ts'
import { sourceKeyOf, targetOf } from '../../shared/knowledge/share-target.ts'
import { byCharacters, errMsg } from '../../shared/text.ts'
import { flag, list, number, onlyText, record, rowsIn, text, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { pagesOfMeeting } from '../meetings/meeting-page.ts'
import { lastSentNotes } from '../meetings/notes-offer.ts'

interface StoredShare extends ShareRecord {
  /** The key under which the gateway has this share, if that differs from `sourceKey`. */
  gatewayKey?: string
}

/** By `sourceKey`. Each page or meeting has only one share, as in the gateway. */
const shares = stateFile(
  () => dataPath('data', 'shares.json'),
  (stored) => rowsIn(stored, asStored),
)

/** Returns who has a page or meeting, or null if nobody has it. */
export function shareStatus(sourceKey: string): ShareRecord | null {
  const share = shares.read()[sourceKey]
  if (!share || !isHeld(share)) return null
  const meetingId = meetingIn(sourceKey)
  if (!share.notesEmail || share.sections || !meetingId) return share
  // Earlier versions stored only with the meeting what its email contained.
  return { ...share, sections: lastSentNotes(meetingId)?.sections }
}

/** Whether anybody can open a share. */
function isHeld(share: StoredShare): boolean {
  // The last recipient may have been removed while the gateway could not be reached to end the share.
  return share.recipients.length > 0 && !hasExpired(share.expiresAt)
}

/** Returns the id of the share that a page or meeting had until its links expired, or null. */
export function expiredShareOf(target: ShareTarget): string | null {
  const share = shares.read()[sourceKeyOf(target)]
  return share && hasExpired(share.expiresAt) ? share.id : null
}

function meetingIn(sourceKey: string): string | undefined {
  const target = targetOf(sourceKey)
  return target?.kind === 'meeting' ? target.id : undefined
}

/** Returns all shares that somebody has, the latest first. The page or meeting itself may have been deleted here. */
export function listShares(): ShareRecord[] {
  const records = Object.values(shares.read()).filter(isHeld)
  return records.sort((one, other) => byCharacters(other.updatedAt, one.updatedAt))
}

/**
 * Returns the shares that the user could no longer end from a page or meeting once `target` is deleted. Deleting a
 * meeting also deletes its Knowledge page.
 */
export function sharesGoneWith(target: ShareTarget): ShareRecord[] {
  const pages = target.kind === 'meeting' ? pagesOfMeeting(target.id) : []
  const targets = [target, ...pages.map((page) => ({ kind: 'page' as const, ...page }))]
  return targets.flatMap((one) => shareStatus(sourceKeyOf(one)) ?? [])
}

/**
 * Adds to a meeting's target whether the user's notes and the transcript are included, if it doesn't say so: then the
 * choice of the copy that others already have is kept.
 */
export function withEarlierChoices(target: ShareTarget): ShareTarget {
  if (target.kind === 'page') return target
  const known = shareStatus(sourceKeyOf(target))
  return {
    ...target,
    includeNotes: target.includeNotes ?? known?.includeNotes === true,
    includeTranscript: target.includeTranscript ?? known?.includeTranscript === true,
  }
}

/** Returns the key by which the gateway knows a page or meeting. */
export function gatewayKeyOf(target: ShareTarget): string {
  const key = sourceKeyOf(target)
  const records = shares.read()
  if (records[key]) return records[key].gatewayKey ?? key
  // Another page that used to be in this place may still be shared under this key. Its readers must not get the new
  // page.
  const isTaken = Object.values(records).some(({ gatewayKey }) => gatewayKey === key)
  return isTaken ? `${key}#${Date.now()}` : key
}

/** Keeps a page shared after it was moved. */
export function followMovedPage(from: PagePlace, to: PagePlace): void {
  const [before, after] = [from, to].map((place) => sourceKeyOf({ kind: 'page', ...place })) as [
    string,
    string,
  ]
  if (before === after || !shareStatus(before)) return
  changeQuietly((records) => {
    setAside(records, after)
    records[after] = { gatewayKey: before, ...records[before]!, sourceKey: after }
    delete records[before]
  })
}

/**
 * Keeps the share of a page or meeting that was deleted, until the user ends it in the settings. A new page in the same
 * place gets a share of its own, so the readers of the deleted one never see it.
 */
export function keepShareOfDeleted(target: ShareTarget): void {
  const sourceKey = sourceKeyOf(target)
  if (shareStatus(sourceKey)) changeQuietly((records) => setAside(records, sourceKey))
}

function setAside(records: Record<string, StoredShare>, before: string): void {
  const share = records[before]
  if (!share) return
  const sourceKey = `gone:${share.id}`
  records[sourceKey] = { gatewayKey: before, ...share, sourceKey }
  delete records[before]
}

/** A copy that was sent to the gateway. */
export interface SentCopy {
  target: ShareTarget
  title: string
  leftOut?: number
  /** What the email contained, if the notes of a meeting went out by email. */
  emailed?: NotesSections
}

/** Stores and returns a share as the gateway describes it in its answer. `sent` is given if a new copy was sent. */
export function saveShare(reply: Record<string, unknown>, sent?: SentCopy): ShareRecord {
  const gatewayKey = text(reply.source_key)
  const known = Object.values(shares.read()).find(({ id }) => id === reply.id) ?? null
  const sourceKey = sent ? sourceKeyOf(sent.target) : (known?.sourceKey ?? gatewayKey)
  const sections = sent?.emailed ?? known?.sections
  const share: StoredShare = {
    ...asRecord(reply, known),
    ...(sections && { sections }),
    sourceKey,
    ...(gatewayKey !== sourceKey && { gatewayKey }),
    ...contentOf(sent, known),
  }
  changeQuietly((records) => {
    records[sourceKey] = share
  })
  return share
}

type Content = Pick<ShareRecord, 'includeNotes' | 'includeTranscript' | 'picturesLeftOut'>

/** Returns what the latest copy has beside its text, or lacks. */
function contentOf(sent: SentCopy | undefined, known: ShareRecord | null): Content {
  const target = sent?.target
  const { includeNotes, includeTranscript } = target?.kind === 'meeting' ? target : { ...known }
  const picturesLeftOut = sent ? sent.leftOut : known?.picturesLeftOut
  return {
    ...(includeNotes && { includeNotes: true }),
    ...(includeTranscript && { includeTranscript: true }),
    ...(picturesLeftOut && { picturesLeftOut }),
  }
}

/** What an id begins with as long as the gateway hasn't told the real one. */
const UNANSWERED = 'unanswered:'

/**
 * Stores that people may have a share, although the gateway's answer to it was lost. Otherwise, the user could not end it, and these people
 * would also see what comes to the same place later.
 */
export function saveUnanswered(sent: SentCopy, gatewayKey: string, emails: string[]): void {
  const sourceKey = sourceKeyOf(sent.target)
  changeQuietly((records) => {
    const known = records[sourceKey]
    const rest = known?.people.filter(({ email }) => !emails.includes(email)) ?? []
    records[sourceKey] = {
      id: UNANSWERED + gatewayKey,
      kind: sent.target.kind,
      title: sent.title,
      message: '',
      requireVerify: false,
      expiresAt: null,
      updatedAt: new Date().toISOString(),
      ...(sent.emailed && { notesEmail: true, sections: sent.emailed }),
      ...known,
      ...contentOf(sent, known ?? null),
      sourceKey,
      gatewayKey,
      recipients: [...rest.map(({ email }) => email), ...emails],
      people: [...rest, ...emails.map((email) => ({ ...UNSENT, email, isUnsure: true as const }))],
    }
  })
}

export type UnansweredShare = ShareRecord & { gatewayKey: string }

/** Returns a share whose id the gateway hasn't told yet, or null if this is another one. */
export function unansweredShare(id: string): UnansweredShare | null {
  if (!id.startsWith(UNANSWERED)) return null
  const share = Object.values(shares.read()).find((one) => one.id === id)
  return share ? { ...share, gatewayKey: id.slice(UNANSWERED.length) } : null
}

/** Returns the id of the meeting that a share is about, or undefined for a page or a meeting that was deleted. */
export function meetingOfShare(id: string): string | undefined {
  return meetingIn(Object.values(shares.read()).find((one) => one.id === id)?.sourceKey ?? '')
}

/** To be called once the gateway has ended a share. */
export function forgetShare(id: string): void {
  changeQuietly((records) => {
    for (const [key, share] of Object.entries(records)) if (share.id === id) delete records[key]
  })
}

/**
 * Changes the records, and only logs an error. The gateway has already sent the emails by then, so an error message
 * would make the user send them again. The next answer of the gateway corrects the records.
 */
function changeQuietly(edit: (records: Record<string, StoredShare>) => void): void {
  try {
    shares.change(edit)
  } catch (error) {
    console.error('[share] the record of who has it is out of date:', errMsg(error))
  }
}

function asRecord(reply: Record<string, unknown>, known: ShareRecord | null): Omit<ShareRecord, 'sourceKey'> {
  const recipients = texts(reply.recipients)
  const people = Array.isArray(reply.people)
    ? reply.people.map(record)
    : recipients.map((email) => ({ email }) as Record<string, unknown>)
  return {
    id: text(reply.id),
    kind: reply.kind === 'meeting' ? 'meeting' : 'page',
    title: text(reply.title),
    recipients,
    people: people.map((person) => {
      const email = text(person.email)
      // The gateway may tell a person's link only once, in its answer to the invitation.
      const link = onlyText(person.link) ?? known?.people?.find((one) => one.email === email)?.link
      return {
        email,
        sentAt: onlyText(person.sent_at) ?? null,
        sendError: onlyText(person.send_error) ?? null,
        openedAt: onlyText(person.opened_at) ?? null,
        openCount: number(person.open_count),
        installed: Boolean(person.installed),
        ...(link && { link }),
      }
    }),
    message: text(reply.message),
    requireVerify: Boolean(reply.require_verify),
    expiresAt: onlyText(reply.expires_at) ?? null,
    updatedAt: text(reply.updated_at),
    ...((reply.notes_email || known?.notesEmail) && { notesEmail: true }),
  }
}

const UNSENT = { sentAt: null, sendError: null, openedAt: null, openCount: 0, installed: false }

function asStored(row: Record<string, unknown>): StoredShare {
  const recipients = texts(row.recipients)
  return {
    ...(row as unknown as StoredShare),
    recipients,
    people: Array.isArray(row.people)
      ? (list(row.people).map(record) as unknown as ShareRecord['people'])
      : recipients.map((email) => ({ email, ...UNSENT })),
    message: onlyText(row.message) ?? '',
    requireVerify: flag(row.requireVerify),
    expiresAt: onlyText(row.expiresAt) ?? null,
  }
}

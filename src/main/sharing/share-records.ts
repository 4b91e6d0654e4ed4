// Who has which page or meeting, as the gateway last told it, so that every screen can show it without asking there.

import type { PagePlace } from '../../shared/contract/knowledge.ts'
import type { NotesSections, ShareRecord, ShareTarget } from '../../shared/contract/sharing.ts'
import { sourceKeyOf } from '../../shared/knowledge/share-target.ts'
import { byCharacters, errMsg } from '../../shared/text.ts'
import { flag, list, number, onlyText, record, rowsIn, text, texts } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { pagesOfMeeting } from '../meetings/meeting-page.ts'
import { lastSentNotes } from '../meetings/notes-prompt.ts'

interface StoredShare extends ShareRecord {
  /** What the gateway calls it, when that is not its `sourceKey`. */
  gatewayKey?: string
  /** Earlier versions also gave away what a page hides. This copy was made since, or the user knows. */
  isAsShown?: true
}

/** By what is shared; the gateway too keeps one share for each. */
const shares = stateFile(
  () => dataPath('data', 'shares.json'),
  (stored) => rowsIn(stored, asStored),
)

/** Null when nobody has it. */
export function shareStatus(sourceKey: string): ShareRecord | null {
  const share = shares.read()[sourceKey]
  // One that lost its last reader and could not be ended then is none.
  if (!share || share.recipients.length === 0) return null
  const meetingId = meetingIn(sourceKey)
  if (!share.notesEmail || share.sections || !meetingId) return share
  // Earlier versions kept it with the meeting alone.
  return { ...share, sections: lastSentNotes(meetingId)?.sections }
}

function meetingIn(sourceKey: string): string | undefined {
  return /^meeting:(.+)/s.exec(sourceKey)?.[1]
}

/** All that somebody has, whatever has become of it here; the latest first. */
export function listShares(): ShareRecord[] {
  const records = Object.values(shares.read()).filter(({ recipients }) => recipients.length > 0)
  return records.sort((one, other) => byCharacters(other.updatedAt, one.updatedAt))
}

/** The copies that may hold more than their pages show, each with the place of its page when it was shared last. */
export function copiesFromBefore(): { copy: ShareRecord; page: PagePlace }[] {
  const records = Object.values(shares.read()).filter(
    ({ isAsShown, recipients }) => !isAsShown && recipients.length > 0,
  )
  return records.flatMap((copy) => {
    const page = pageIn(copy.sourceKey) ?? pageIn(copy.gatewayKey ?? '')
    return page ? [{ copy, page }] : []
  })
}

function pageIn(sourceKey: string): PagePlace | null {
  const [, wiki, relPath] = /^page:([^/]+)\/(.+)$/s.exec(sourceKey) ?? []
  return wiki && relPath ? { wiki, relPath } : null
}

export function markAsShown(id: string): void {
  changeQuietly((records) => {
    for (const share of Object.values(records)) if (share.id === id) share.isAsShown = true
  })
}

/** What nobody would find here any more to end its share, once this is deleted. A meeting takes its Knowledge page along. */
export function sharesGoneWith(target: ShareTarget): ShareRecord[] {
  const pages = target.kind === 'meeting' ? pagesOfMeeting(target.id) : []
  const targets = [target, ...pages.map((page) => ({ kind: 'page' as const, ...page }))]
  return targets.flatMap((one) => shareStatus(sourceKeyOf(one)) ?? [])
}

/** What the target doesn't say of a meeting's notes and transcript is as in the copy that others have. */
export function asSharedBefore(target: ShareTarget): ShareTarget {
  if (target.kind === 'page') return target
  const known = shareStatus(sourceKeyOf(target))
  return {
    ...target,
    includeNotes: target.includeNotes ?? known?.includeNotes === true,
    includeTranscript: target.includeTranscript ?? known?.includeTranscript === true,
  }
}

/** The name by which the gateway knows what is shared. */
export function gatewayKeyOf(target: ShareTarget): string {
  const key = sourceKeyOf(target)
  const records = shares.read()
  if (records[key]) return records[key].gatewayKey ?? key
  // Others still have the page that lay here before, and must not get this one in its place.
  const isTaken = Object.values(records).some(({ gatewayKey }) => gatewayKey === key)
  return isTaken ? `${key}#${Date.now()}` : key
}

/** A page that may be shared lies elsewhere now. */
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
 * A page or a meeting was deleted. Those who have it keep it until its share is ended in the settings, and never get what
 * comes to lie in its place.
 */
export function keepOfGone(target: ShareTarget): void {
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

/** Stores how a share stands by the gateway's answer, and what was shared when that was a new copy or an e-mail. */
export function keepShare(
  reply: Record<string, unknown>,
  target?: ShareTarget,
  emailed?: NotesSections,
): ShareRecord {
  const gatewayKey = text(reply.source_key)
  const known = Object.values(shares.read()).find(({ id }) => id === reply.id) ?? null
  const sourceKey = target ? sourceKeyOf(target) : (known?.sourceKey ?? gatewayKey)
  const { includeNotes, includeTranscript } = target?.kind === 'meeting' ? target : { ...known }
  const sections = emailed ?? known?.sections
  const share: StoredShare = {
    ...asRecord(reply, known),
    ...(sections && { sections }),
    sourceKey,
    ...(gatewayKey !== sourceKey && { gatewayKey }),
    ...(includeNotes && { includeNotes: true }),
    ...(includeTranscript && { includeTranscript: true }),
    ...((target || known?.isAsShown) && { isAsShown: true }),
  }
  changeQuietly((records) => {
    records[sourceKey] = share
  })
  return share
}

/** The meeting that a share gives away; undefined for a page, and for one that was deleted. */
export function sharedMeeting(id: string): string | undefined {
  return meetingIn(Object.values(shares.read()).find((one) => one.id === id)?.sourceKey ?? '')
}

/** The gateway has ended this share. */
export function forgetShare(id: string): void {
  changeQuietly((records) => {
    for (const [key, share] of Object.entries(records)) if (share.id === id) delete records[key]
  })
}

/**
 * The gateway has done its part, and the e-mails are on their way. To fail now would only make the user send them again,
 * and its next answer mends the record.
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
      // Only the answer to the invitation may name the person's link.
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

function asStored(row: Record<string, unknown>): StoredShare {
  const recipients = texts(row.recipients)
  const unsent = { sentAt: null, sendError: null, openedAt: null, openCount: 0, installed: false }
  return {
    ...(row as unknown as StoredShare),
    recipients,
    people: Array.isArray(row.people)
      ? (list(row.people).map(record) as unknown as ShareRecord['people'])
      : recipients.map((email) => ({ email, ...unsent })),
    message: onlyText(row.message) ?? '',
    requireVerify: flag(row.requireVerify),
    expiresAt: onlyText(row.expiresAt) ?? null,
  }
}

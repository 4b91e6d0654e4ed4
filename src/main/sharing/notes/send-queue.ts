// Sends a meeting's notes after four seconds. Until then the user can cancel that in any window.

import { randomUUID } from 'node:crypto'
import type { NotesSendRequest, NotesSent, PendingNotes } from '../../../shared/contract/notes.ts'
import type { ShareRecord } from '../../../shared/contract/share.ts'
import { counted } from '../../../shared/counts.ts'
import { excerpt } from '../../../shared/text.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { beginWork, refuseDuringAccountChange } from '../../foundation/running-work.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { notify } from '../../foundation/system/notify.ts'
import { reasonForUser } from '../../foundation/system-errors.ts'
import { rememberSentNotes } from '../../meetings/notes-offer.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import { pushToAll } from '../../windows/push.ts'
import { refuseSecondShare, sendMeetingNotesShare } from '../send-share.ts'
import { senderNameFor } from '../sender-name.ts'
import { buildNotes } from './build-notes.ts'
import { forgetOutgoing, recordOutgoing } from './outgoing-notes.ts'
import { sendFailure } from './send-failure.ts'

const CANCEL_MS = 4000
const MESSAGE_CHARS = 500

const NOBODY = { en: 'Pick at least one person.', zh: '请至少选择一个人。' }
const UNDER_WAY = { en: 'These notes are already on their way.', zh: '这份会议纪要已经在发送了。' }
const TEXTS = {
  en: {
    notSent: "Couldn't send the notes",
    someFailed: 'Some notes emails didn’t go',
    failed: (emails: number) =>
      `${counted(emails, 'email')} didn’t go — open the meeting's Share to send again.`,
  },
  zh: {
    notSent: '没能发出会议纪要',
    someFailed: '有些纪要邮件没有发出',
    failed: (emails: number) => `有 ${emails} 封邮件没有发出——打开会议的「分享」重新发送。`,
  },
}
const texts = () => TEXTS[resolveUiLanguage()]

interface Outgoing {
  request: NotesSendRequest
  pending: PendingNotes
  endWork: () => void
  /** Runs while the user can cancel, but not during the question before a quit (`holdNotes`). */
  timer?: NodeJS.Timeout
  /** Set when the notes are being sent. Resolves to whether everybody got them. */
  arrival?: Promise<boolean>
}

/** By the id of the meeting, so that the notes of one meeting can't be sent twice at the same time. */
const queue = new Map<string, Outgoing>()

/** Queues notes, and tells all windows. Throws a sentence for the user if the notes can't be sent. */
export function queueNotes(wanted: NotesSendRequest): PendingNotes {
  refuseDuringAccountChange()
  const { meetingId } = wanted
  const recipients = [...new Set(wanted.recipients.map((address) => address.trim().toLowerCase()))].filter(
    Boolean,
  )
  if (recipients.length === 0) throw new ErrorForUser(NOBODY)
  if (queue.has(meetingId)) throw new ErrorForUser(UNDER_WAY)
  refuseSecondShare(meetingId, recipients)
  const pending = { pendingId: randomUUID(), meetingId, count: recipients.length, sendsAt: 0 }
  const outgoing: Outgoing = { request: { ...wanted, recipients }, pending, endWork: beginWork('notes') }
  queue.set(meetingId, outgoing)
  recordOutgoing(meetingId, 'waiting')
  startClock(outgoing)
  return outgoing.pending
}

function startClock(outgoing: Outgoing): void {
  // Without this, an older timer that is still running would send the notes a second time.
  clearTimeout(outgoing.timer)
  outgoing.pending = { ...outgoing.pending, sendsAt: Date.now() + CANCEL_MS }
  outgoing.timer = setTimeout(startSending, CANCEL_MS, outgoing)
  pushToAll('notes:queued', outgoing.pending)
}

/** Cancels notes that are still waiting. Returns false if they are already being sent. */
export function cancelNotes(pendingId: string): boolean {
  const outgoing = [...queue.values()].find(({ pending }) => pending.pendingId === pendingId)
  if (!outgoing || outgoing.pending.sending) return false
  clearTimeout(outgoing.timer)
  removeFromQueue(outgoing)
  pushToAll('notes:cancelled', outgoing.pending)
  return true
}

export function pendingNotesOf(meetingId: string): PendingNotes | null {
  return queue.get(meetingId)?.pending ?? null
}

function removeFromQueue({ pending: { meetingId }, endWork }: Outgoing): void {
  queue.delete(meetingId)
  forgetOutgoing(meetingId)
  endWork()
}

function startSending(outgoing: Outgoing): void {
  clearTimeout(outgoing.timer)
  outgoing.pending = { ...outgoing.pending, sending: true }
  recordOutgoing(outgoing.pending.meetingId, 'sending')
  outgoing.arrival = deliver(outgoing)
}

async function deliver(outgoing: Outgoing): Promise<boolean> {
  const { pendingId, meetingId } = outgoing.pending
  let outcome: NotesSent
  try {
    outcome = { pendingId, meetingId, record: await sendNotes(outgoing.request) }
  } catch (error) {
    console.warn('[share] the notes were not sent:', error)
    outcome = { pendingId, meetingId, error: reasonForUser(sendFailure(error), resolveUiLanguage()) }
  }
  removeFromQueue(outgoing)
  pushToAll('notes:sent', outcome)
  return notifyOfFailures(outcome)
}

async function sendNotes(request: NotesSendRequest): Promise<ShareRecord> {
  const { meetingId, recipients, sections, message = '', senderName, lang, copyToSelf } = request
  const built = await buildNotes(meetingId, sections, await senderNameFor(meetingId, senderName), lang)
  const record = await sendMeetingNotesShare(
    {
      meetingId,
      title: built.title,
      markdown: built.markdown,
      emailNotes: built.email,
      sections,
    },
    recipients,
    { senderName, message: excerpt(message, 0, MESSAGE_CHARS), copyToSelf },
  )
  try {
    rememberSentNotes(meetingId, sections, built.lang)
  } catch (error) {
    console.warn('[share] could not record what the notes contained:', error)
  }
  return record
}

/**
 * Shows a system notification if the notes did not reach everybody, since the form may be closed by now. Returns
 * whether everybody got them.
 */
function notifyOfFailures({ meetingId, record, error }: NotesSent): boolean {
  const open = () => sendToMainWindow('open-meeting-share', meetingId)
  if (error !== undefined) {
    notify(texts().notSent, error, open)
    return false
  }
  const failed = record.people.filter(({ sentAt }) => !sentAt).length
  if (failed === 0) return true
  notify(texts().someFailed, texts().failed(failed), open)
  return false
}

// The functions below are for quitting while notes are in the queue: the user is asked what to do with them.

/**
 * Keeps waiting notes from being sent until `releaseNotes`, `cancelHeldNotes` or `sendHeldNotes` is called. Returns how
 * many people would get them.
 */
export function holdNotes(): number {
  const held = waiting()
  for (const { timer } of held) clearTimeout(timer)
  return held.reduce((people, { pending }) => people + pending.count, 0)
}

/** Lets held notes wait for their four seconds again. */
export function releaseNotes(): void {
  waiting().forEach(startClock)
}

export function cancelHeldNotes(): void {
  for (const { pending } of waiting()) cancelNotes(pending.pendingId)
}

/** Sends held notes immediately. Resolves when the queue is empty, to whether everybody got their notes. */
export async function sendHeldNotes(): Promise<boolean> {
  waiting().forEach(startSending)
  const arrivals = await Promise.all([...queue.values()].map(({ arrival }) => arrival))
  return arrivals.every((hasArrived) => hasArrived)
}

function waiting(): Outgoing[] {
  return [...queue.values()].filter(({ pending }) => !pending.sending)
}

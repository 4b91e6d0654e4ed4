// Notes wait four seconds before they go out, and can be called back until then. All windows see the same queue.

import { randomUUID } from 'node:crypto'
import type {
  NotesSendRequest,
  NotesSent,
  PendingNotes,
  ShareRecord,
} from '../../../shared/contract/sharing.ts'
import { excerpt } from '../../../shared/text.ts'
import { refuseDuringAccountChange, setRunningWork } from '../../foundation/running-work.ts'
import { notify } from '../../foundation/system/notify.ts'
import { reportError } from '../../gateway/error-reports.ts'
import { rememberSentNotes } from '../../meetings/notes-prompt.ts'
import { pushToAll } from '../../windows/push.ts'
import { refuseSecondShare, sendMeetingNotesShare } from '../send-share.ts'
import { senderNameFor } from '../sender-name.ts'
import { buildNotes } from './build-notes.ts'
import { forgetOutgoing, recordOutgoing } from './outgoing-notes.ts'
import { isWorthReporting, sendFailure } from './send-failure.ts'

const UNDO_MS = 4000
const MESSAGE_CHARS = 500

interface Outgoing {
  request: NotesSendRequest
  pending: PendingNotes
  /** Runs while they can be called back, unless they are held. */
  timer?: NodeJS.Timeout
  /** Whether they arrived, once they go out. */
  arrival?: Promise<boolean>
}

/** By meeting, so that nobody gets the same notes twice at once. */
const queue = new Map<string, Outgoing>()

/** Throws a sentence for the user when they can't be sent. */
export function queueNotes(wanted: NotesSendRequest): PendingNotes {
  refuseDuringAccountChange()
  const { meetingId } = wanted
  const recipients = [...new Set(wanted.recipients.map((address) => address.trim().toLowerCase()))].filter(
    Boolean,
  )
  if (recipients.length === 0) throw new Error('Pick at least one person.')
  if (queue.has(meetingId)) throw new Error('These notes are already on their way.')
  refuseSecondShare(meetingId)
  const pending = { pendingId: randomUUID(), meetingId, count: recipients.length, sendsAt: 0 }
  const outgoing: Outgoing = { request: { ...wanted, recipients }, pending }
  queue.set(meetingId, outgoing)
  setRunningWork({ isSendingNotes: true })
  recordOutgoing(meetingId, 'waiting')
  startClock(outgoing)
  return outgoing.pending
}

function startClock(outgoing: Outgoing): void {
  // One that is still running would send the notes a second time.
  clearTimeout(outgoing.timer)
  outgoing.pending = { ...outgoing.pending, sendsAt: Date.now() + UNDO_MS }
  outgoing.timer = setTimeout(sendOff, UNDO_MS, outgoing)
  pushToAll('notes:queued', outgoing.pending)
}

/** Answers whether it came in time. */
export function callBackNotes(pendingId: string): boolean {
  const outgoing = [...queue.values()].find(({ pending }) => pending.pendingId === pendingId)
  if (!outgoing || outgoing.pending.sending) return false
  clearTimeout(outgoing.timer)
  settle(outgoing)
  pushToAll('notes:cancelled', outgoing.pending)
  return true
}

export function pendingNotesOf(meetingId: string): PendingNotes | null {
  return queue.get(meetingId)?.pending ?? null
}

function settle({ pending: { meetingId } }: Outgoing): void {
  queue.delete(meetingId)
  forgetOutgoing(meetingId)
  setRunningWork({ isSendingNotes: queue.size > 0 })
}

function sendOff(outgoing: Outgoing): void {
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
    const message = sendFailure(error)
    console.warn('[share] the notes were not sent:', error)
    if (isWorthReporting(message)) {
      reportError('send-notes', /translat/i.test(message) ? 'translation' : 'send_failed', message)
    }
    outcome = { pendingId, meetingId, error: message }
  }
  settle(outgoing)
  pushToAll('notes:sent', outcome)
  return tellTrouble(outcome)
}

async function sendNotes(request: NotesSendRequest): Promise<ShareRecord> {
  const { meetingId, recipients, sections, message = '', senderName, lang, copyToSelf } = request
  const { title, markdown, email } = await buildNotes(
    meetingId,
    sections,
    await senderNameFor(meetingId, senderName),
    lang,
  )
  const record = await sendMeetingNotesShare(
    {
      meetingId,
      title,
      markdown,
      emailNotes: email,
      sections,
    },
    recipients,
    { senderName, message: excerpt(message, 0, MESSAGE_CHARS), copyToSelf },
  )
  try {
    rememberSentNotes(meetingId, sections, email.lang)
  } catch (error) {
    console.warn('[share] what was sent was not remembered:', error)
  }
  return record
}

/** The form may be closed by now. Answers whether there was nothing to tell. */
function tellTrouble({ record, error }: NotesSent): boolean {
  if (error !== undefined) {
    notify("Couldn't send the notes", error)
    return false
  }
  const failed = record.people.filter(({ sentAt }) => !sentAt).length
  if (failed === 0) return true
  const emails = failed === 1 ? 'email' : 'emails'
  notify(
    'Some notes emails didn’t go',
    `${failed} ${emails} didn’t go — open the meeting's Share to send again.`,
  )
  return false
}

// Quitting: nothing goes out unseen, and nothing is lost without a word.

/** Stops the clocks of all notes that can still be called back. Answers to how many people they go. */
export function holdNotes(): number {
  const held = waiting()
  for (const { timer } of held) clearTimeout(timer)
  return held.reduce((people, { pending }) => people + pending.count, 0)
}

/** Gives held notes their four seconds anew. */
export function releaseNotes(): void {
  waiting().forEach(startClock)
}

export function dropHeldNotes(): void {
  for (const { pending } of waiting()) callBackNotes(pending.pendingId)
}

/** Sends held notes at once. Answers, when nothing is on its way any more, whether all has arrived. */
export async function sendHeldNotes(): Promise<boolean> {
  waiting().forEach(sendOff)
  const arrivals = await Promise.all([...queue.values()].map(({ arrival }) => arrival))
  return arrivals.every((hasArrived) => hasArrived)
}

function waiting(): Outgoing[] {
  return [...queue.values()].filter(({ pending }) => !pending.sending)
}

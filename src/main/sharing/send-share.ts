// Gives others a copy of a page or a meeting. Each person gets an e-mail with a link of their own, or the meeting's notes.

import type { NotesSections, ShareOptions, ShareRecord, ShareTarget } from '../../shared/contract/sharing.ts'
import { counted } from '../../shared/counts.ts'
import { sourceKeyOf } from '../../shared/knowledge/share-target.ts'
import { errMsg } from '../../shared/text.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import { refuseDuringAccountChange } from '../foundation/running-work.ts'
import { getShareSenderName, setShareSenderName } from '../foundation/settings.ts'
import { GATEWAY_UNREACHED } from '../gateway/online.ts'
import { replyOf } from '../gateway/reply.ts'
import { dismissNotesPrompt } from '../meetings/notes-prompt.ts'
import { getIdentity } from '../service/local-service.ts'
import { meetingSnapshot } from './meeting-snapshot.ts'
import { pageSnapshot, type Snapshot } from './page-snapshot.ts'
import { askGateway, Gone, refusalIn, sendToGateway } from './share-gateway.ts'
import { isTooLong } from './share-limits.ts'
import {
  asSharedBefore,
  forgetShare,
  gatewayKeyOf,
  keepShare,
  sharedMeeting,
  shareStatus,
} from './share-records.ts'

const SEND_MS = 90_000
const GRANTS_MS = 60_000
const STOP_MS = 10_000

const MAYBE_SENT =
  'The connection broke on the way, so the emails may have arrived. Ask one of the people before you send them again.'

const NOBODY_HAS_IT = 'Nobody has this any more — share it anew.'

/** The notes of a meeting, built for those who get them. */
export interface BuiltNotes {
  /** Takes the place of the recap that is made else. */
  copy?: Snapshot
  /** What the e-mail holds, for a share that goes by e-mail alone. */
  emailNotes?: object
}

/**
 * Shares with these people too, and gives everybody who has it already the copy as it is now; that alone when nobody is named.
 * What the target doesn't say of notes and transcript stays as it was.
 */
export async function sendShare(
  asked: ShareTarget,
  recipients: string[],
  options: ShareOptions = {},
  { copy: built, emailNotes }: BuiltNotes = {},
): Promise<ShareRecord> {
  await refuseWithoutAccount()
  if (options.senderName !== undefined) setShareSenderName(options.senderName)
  const target = asSharedBefore(asked)
  const copy = built ?? (await snapshotFor(target))
  if (isTooLong(copy.markdown)) {
    throw new Error('These notes are over the 512 KB sharing limit — share them without the transcript.')
  }
  const { message, requireVerify, expiresDays } = options
  const body = {
    ...copy,
    recipients,
    // What is undefined stays out of the request, and as it is.
    message,
    email_notes: emailNotes,
    require_verify: requireVerify,
    expires_days: expiresDays,
  }
  return postShare(target, body, { failure: "Couldn't share that right now." })
}

interface SharedCopy extends Snapshot {
  recipients: string[]
  [field: string]: unknown
}

async function postShare(
  target: ShareTarget,
  copy: SharedCopy,
  { failure, sections }: { failure: string; sections?: NotesSections },
): Promise<ShareRecord> {
  const known = shareStatus(sourceKeyOf(target))
  const key = { kind: target.kind, source_key: gatewayKeyOf(target), sender_name: getShareSenderName() }
  const post = async (body: object, timeoutMs: number, unsure?: string) =>
    keepShare(
      await askGateway('/v1/share', {
        method: 'POST',
        body: { ...key, ...body },
        timeoutMs,
        failure,
        unsure,
      }),
      target,
      sections,
    )
  try {
    return await post(copy, SEND_MS, copy.recipients.length > 0 ? MAYBE_SENT : undefined)
  } catch (error) {
    if (errMsg(error) === MAYBE_SENT) {
      // If they have it by now, the gateway says so when it gets the copy for nobody new: else nobody could end it here, and
      // they would also see what others are sent next.
      const { title, markdown, assets } = copy
      await post({ title, markdown, assets, recipients: [] }, GRANTS_MS).catch(() => {})
    }
    if (!(error instanceof Gone)) throw error
    if (known) forgetShare(known.id)
    throw new Error(NOBODY_HAS_IT)
  }
}

interface MeetingNotes {
  meetingId: string
  title: string
  markdown: string
  emailNotes: object
  sections: NotesSections
}

interface NotesOptions {
  senderName?: string
  message?: string
  /** The user gets the e-mail too. */
  copyToSelf?: boolean
}

/** Sends a meeting's notes as an e-mail that holds all of them. From then on the meeting is shared by e-mail alone. */
export function sendMeetingNotesShare(
  notes: MeetingNotes,
  recipients: string[],
  options: NotesOptions = {},
): Promise<ShareRecord> {
  const key = sourceKeyOf({ kind: 'meeting', id: notes.meetingId })
  return inTurn(key, () => sendNotes(notes, recipients, options))
}

async function sendNotes(
  { meetingId, title, markdown, emailNotes, sections }: MeetingNotes,
  recipients: string[],
  { senderName = '', message, copyToSelf }: NotesOptions,
): Promise<ShareRecord> {
  await refuseWithoutAccount()
  refuseSecondShare(meetingId)
  if (senderName.trim()) setShareSenderName(senderName)
  if (isTooLong(markdown)) {
    throw new Error(
      'With the transcript these notes are over the 512 KB limit — send them without the transcript.',
    )
  }
  const target: ShareTarget = {
    kind: 'meeting',
    id: meetingId,
    includeNotes: sections.notes,
    includeTranscript: sections.transcript,
  }
  const body = {
    ...{ title, markdown, assets: [], recipients, message },
    email_notes: emailNotes,
    copy_to_self: copyToSelf || undefined,
  }
  return postShare(target, body, { failure: "Couldn't send the notes right now.", sections })
}

/** A meeting has one copy for all who have it: notes that are sent to some would show to the others too. */
export function refuseSecondShare(meetingId: string): void {
  const known = shareStatus(sourceKeyOf({ kind: 'meeting', id: meetingId }))
  if (!known) return
  throw new Error(
    `This meeting is already shared with ${counted(known.recipients.length, 'person', 'people')}, who would get these notes too. Open its Share to add people.`,
  )
}

/** Sends somebody who has it a new e-mail with a new link. */
export async function resendInvite(id: string, email: string): Promise<ShareRecord> {
  const share = await changeGrants(id, { resend: [email] }, "Couldn't send that email again.")
  if (!share) throw new Error(NOBODY_HAS_IT)
  return share
}

/** Answers null once nobody has it any more, which ends the share. */
export async function removeRecipient(id: string, email: string): Promise<ShareRecord | null> {
  const share = await changeGrants(id, { remove: [email] }, "Couldn't update who this is shared with.")
  if (!share) return null
  if (share.recipients.length > 0) return share
  await revokeShare(id).catch((error) => console.warn('[share] nobody has it, but it stays:', errMsg(error)))
  return null
}

/** Null for a share that has ended elsewhere. */
async function changeGrants(
  id: string,
  change: { resend: string[] } | { remove: string[] },
  failure: string,
): Promise<ShareRecord | null> {
  const path = `/v1/share/${encodeURIComponent(id)}/grants`
  const asked = { method: 'POST', body: change, timeoutMs: GRANTS_MS, failure } as const
  try {
    return await lastingWork('share', async () => keepShare(await askGateway(path, asked)))
  } catch (error) {
    if (!(error instanceof Gone)) throw error
    forgetShare(id)
    return null
  }
}

/** Ends a share: nobody can open it any more. */
export function revokeShare(id: string): Promise<void> {
  return lastingWork('share', () => revoke(id))
}

async function revoke(id: string): Promise<void> {
  const path = `/v1/share/${encodeURIComponent(id)}`
  const response = await sendToGateway(path, { method: 'DELETE', timeoutMs: STOP_MS })
  // One that the gateway no longer knows has ended.
  const hasEnded = response.ok || response.status === 404
  if (!hasEnded) throw await refusalIn(response, "Couldn't stop sharing right now.")
  if (!(await replyOf(response))) throw new Error(GATEWAY_UNREACHED.en)
  const meetingId = sharedMeeting(id)
  forgetShare(id)
  if (meetingId) offerNoMore(meetingId)
}

/** Whoever has just taken a meeting's notes back does not want to be asked whether they should go out. */
function offerNoMore(meetingId: string): void {
  try {
    dismissNotesPrompt(meetingId)
  } catch (error) {
    // It may have been deleted.
    console.warn('[share] its notes are offered again:', errMsg(error))
  }
}

async function refuseWithoutAccount(): Promise<void> {
  refuseDuringAccountChange()
  const { signedIn } = await getIdentity()
  if (!signedIn) throw new Error('Sign in to share.')
}

function snapshotFor(target: ShareTarget): Promise<Snapshot> {
  return target.kind === 'page'
    ? pageSnapshot(target.wiki, target.relPath)
    : meetingSnapshot(target.id, target.includeNotes === true, target.includeTranscript === true)
}

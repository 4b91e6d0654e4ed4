// Sends a copy of a page or a meeting to the gateway, which emails each person their own link or the notes of the
// meeting.

import type { NotesSections, ShareOptions, ShareRecord, ShareTarget } from '../../shared/contract/share.ts'
import { counted } from '../../shared/counts.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { sourceKeyOf } from '../../shared/knowledge/share-target.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { refuseDuringAccountChange } from '../foundation/running-work.ts'
import { changeSettings, readSetting } from '../foundation/settings.ts'
import { getIdentity } from '../service/local-service.ts'
import { meetingSnapshot } from './meeting-snapshot.ts'
import { pageSnapshot, type Snapshot } from './page-snapshot.ts'
import { askGateway, changeGrants, endAtGateway, ShareEndedError, SIGNED_OUT } from './share-gateway.ts'
import { isTooLong } from './share-limits.ts'
import {
  expiredShareOf,
  forgetShare,
  gatewayKeyOf,
  type SentCopy,
  saveShare,
  saveUnanswered,
  shareStatus,
  withEarlierChoices,
} from './share-records.ts'

const SEND_MS = 90_000
const REFRESH_MS = 60_000
const SENDER_NAME_CHARS = 80

const MAYBE_SENT: Texts = {
  en: 'The connection broke on the way, so the emails may have arrived. Ask one of the people before you send them again.',
  zh: '发送途中网络断开，邮件可能已经送达。重新发送前，先问问其中一位收件人。',
}
const NOT_SHARED: Texts = { en: "Couldn't share that right now.", zh: '暂时没能分享。' }
const NOT_SENT: Texts = { en: "Couldn't send the notes right now.", zh: '暂时没能发出会议纪要。' }
const TOO_LONG_TO_SHARE: Texts = {
  en: 'These notes are over the 512 KB sharing limit — share them without the transcript.',
  zh: '这份纪要超过了 512 KB 的分享上限——请去掉转写再分享。',
}
const TOO_LONG_TO_SEND: Texts = {
  en: 'With the transcript these notes are over the 512 KB limit — send them without the transcript.',
  zh: '加上转写，这份纪要超过了 512 KB 的上限——请去掉转写再发送。',
}

export const NOBODY_HAS_IT: Texts = {
  en: 'Nobody has this any more — share it anew.',
  zh: '已经没有人能看到它了——请重新分享。',
}

/** The notes of a meeting, ready to be sent. */
export interface BuiltNotes {
  /** What people see behind their links. Without it `sendShare` makes a simple recap. */
  copy?: Snapshot
  /** The content of the email, if the notes themselves go out by email and not only a link. */
  emailNotes?: object
}

/**
 * Shares with more people. Everybody who already has a copy gets the current one, even if `recipients` is empty, and
 * another email if they are among these. If the target doesn't say whether to include the user's notes or the
 * transcript, that stays as in the last copy.
 */
export async function sendShare(
  requested: ShareTarget,
  recipients: string[],
  options: ShareOptions = {},
  { copy: built, emailNotes }: BuiltNotes = {},
): Promise<ShareRecord> {
  await refuseWithoutAccount()
  if (options.senderName !== undefined) keepSenderName(options.senderName)
  const target = withEarlierChoices(requested)
  const { leftOut, ...copy } = built ?? (await snapshotFor(target))
  if (isTooLong(copy.markdown)) {
    throw new ErrorForUser(TOO_LONG_TO_SHARE)
  }
  const { message, requireVerify, expiresDays } = options
  const body = {
    ...copy,
    recipients,
    // Undefined fields are left out of the request, and the gateway then keeps what it has.
    message,
    email_notes: emailNotes,
    require_verify: requireVerify,
    expires_days: expiresDays,
  }
  return postShare({ target, title: copy.title, leftOut }, body, NOT_SHARED)
}

interface SharedCopy extends Snapshot {
  recipients: string[]
  [field: string]: unknown
}

function keepSenderName(name: string): void {
  changeSettings({ shareSenderName: name.trim().slice(0, SENDER_NAME_CHARS) })
}

async function postShare(sent: SentCopy, copy: SharedCopy, failure: Texts): Promise<ShareRecord> {
  const { target } = sent
  const known = shareStatus(sourceKeyOf(target))
  await endExpiredShare(target, copy.recipients, failure)
  const key = {
    kind: target.kind,
    source_key: gatewayKeyOf(target),
    sender_name: readSetting('shareSenderName'),
  }
  const post = async (copied: object, timeoutMs: number, unsure?: Texts) => {
    const body = { ...key, ...copied }
    const reply = await askGateway('/v1/share', { method: 'POST', body, timeoutMs, failure, unsure })
    return saveShare(reply, sent)
  }
  // The gateway need not email a new copy to people who have the share already.
  const having = known?.people.filter(({ isUnsure }) => !isUnsure).map(({ email }) => email)
  const again = copy.recipients.filter((email) => having?.includes(email))
  const added = copy.recipients.filter((email) => !again.includes(email))
  try {
    const share = await post(
      { ...copy, recipients: added },
      SEND_MS,
      added.length > 0 ? MAYBE_SENT : undefined,
    )
    if (again.length === 0) return share
    const reply = await changeGrants(share.id, { resend: again }, { failure, unsure: MAYBE_SENT })
    return saveShare(reply, sent)
  } catch (error) {
    if (error instanceof ErrorForUser && error.texts === MAYBE_SENT) {
      // The people may have got their emails although the answer was lost. The answer to a copy without new people
      // tells who has it.
      const { title, markdown, assets } = copy
      await post({ title, markdown, assets, recipients: [] }, REFRESH_MS).catch((reason) => {
        const isUnsure = added.length > 0 && !(reason instanceof ShareEndedError)
        if (isUnsure) saveUnanswered(sent, key.source_key, added)
      })
    }
    if (!(error instanceof ShareEndedError)) throw error
    if (known) forgetShare(known.id)
    throw new ErrorForUser(NOBODY_HAS_IT)
  }
}

/**
 * The gateway would add new people to an expired share, whose links are dead. If these worked again, the people from before would also
 * get the new copy.
 */
async function endExpiredShare(target: ShareTarget, recipients: string[], failure: Texts): Promise<void> {
  const expired = expiredShareOf(target)
  if (!expired) return
  if (recipients.length === 0) throw new ErrorForUser(NOBODY_HAS_IT)
  await endAtGateway(expired, failure)
  forgetShare(expired)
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
  /** The user gets the email too. */
  copyToSelf?: boolean
}

/**
 * Sends the notes of a meeting as an email that contains all of them. People who are added to the share later get the
 * notes by email too.
 */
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
  refuseSecondShare(meetingId, recipients)
  if (senderName.trim()) keepSenderName(senderName)
  if (isTooLong(markdown)) {
    throw new ErrorForUser(TOO_LONG_TO_SEND)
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
  return postShare({ target, title, emailed: sections }, body, NOT_SENT)
}

/**
 * Throws a sentence for the user if a meeting is already shared with people who are not among the recipients. There is only
 * one copy of it for all people, so they would also see the notes that are meant for others.
 */
export function refuseSecondShare(meetingId: string, recipients: string[]): void {
  const known = shareStatus(sourceKeyOf({ kind: 'meeting', id: meetingId }))
  if (!known || known.recipients.every((email) => recipients.includes(email))) return
  const people = known.recipients.length
  throw new ErrorForUser({
    en: `This meeting is already shared with ${counted(people, 'person', 'people')}, who would get these notes too. Open its Share to add people.`,
    zh: `这场会议已经分享给 ${people} 人，他们也会收到这份纪要。要添加收件人，请打开会议的「分享」。`,
  })
}

async function refuseWithoutAccount(): Promise<void> {
  refuseDuringAccountChange()
  const { signedIn } = await getIdentity()
  if (!signedIn) throw new ErrorForUser(SIGNED_OUT)
}

function snapshotFor(target: ShareTarget): Promise<Snapshot> {
  return target.kind === 'page'
    ? pageSnapshot(target.wiki, target.relPath)
    : meetingSnapshot(target.id, target.includeNotes === true, target.includeTranscript === true)
}

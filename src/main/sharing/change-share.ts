// Changes who has an existing share, and ends it.

import type { ShareRecord } from '../../shared/contract/share.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { targetOf } from '../../shared/knowledge/share-target.ts'
import { text } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { endNotesOffer } from '../meetings/notes-offer.ts'
import { NOBODY_HAS_IT } from './send-share.ts'
import { share as sendAnew } from './share.ts'
import { askGateway, changeGrants, endAtGateway, ShareEndedError } from './share-gateway.ts'
import {
  forgetShare,
  meetingOfShare,
  saveShare,
  type UnansweredShare,
  unansweredShare,
} from './share-records.ts'

const NOT_SENT_AGAIN: Texts = { en: "Couldn't send that email again.", zh: '没能重新发送这封邮件。' }
const NOT_CHANGED: Texts = { en: "Couldn't update who this is shared with.", zh: '没能更新分享对象。' }
const NOT_STOPPED: Texts = { en: "Couldn't stop sharing right now.", zh: '暂时无法停止分享。' }

/** Sends a new email with a new link to a person who already has the share. */
export async function resendInvite(id: string, email: string): Promise<ShareRecord> {
  const share = await change(id, { resend: [email] }, NOT_SENT_AGAIN)
  if (!share) throw new ErrorForUser(NOBODY_HAS_IT)
  return share
}

/** Takes the share away from one person. Returns null if nobody else has it, and then also ends the share. */
export async function removeRecipient(id: string, email: string): Promise<ShareRecord | null> {
  if (unansweredShare(id)?.recipients.every((one) => one === email)) {
    await revokeShare(id)
    return null
  }
  const share = await change(id, { remove: [email] }, NOT_CHANGED)
  if (!share) return null
  if (share.recipients.length > 0) return share
  await tryOrLog('[share] a share without recipients could not be ended', () => revokeShare(share.id))
  return null
}

/** Returns null if the share has already ended, such as on another machine. */
async function change(
  id: string,
  grants: Parameters<typeof changeGrants>[1],
  failure: Texts,
): Promise<ShareRecord | null> {
  const unanswered = unansweredShare(id)
  if (unanswered) {
    const target = targetOf(unanswered.sourceKey)
    if (!target) throw new ErrorForUser(failure)
    // The answer to a new copy tells the id.
    return change((await sendAnew(target, [])).id, grants, failure)
  }
  try {
    return await lastingWork('share', async () => saveShare(await changeGrants(id, grants, { failure })))
  } catch (error) {
    if (!(error instanceof ShareEndedError)) throw error
    forgetShare(id)
    return null
  }
}

/** Ends a share: nobody can open it any more. */
export function revokeShare(id: string): Promise<void> {
  return lastingWork('share', () => revoke(id))
}

async function revoke(id: string): Promise<void> {
  const unanswered = unansweredShare(id)
  const knownId = unanswered ? await emptyAtGateway(unanswered) : id
  if (knownId) await endAtGateway(knownId, NOT_STOPPED)
  const meetingId = meetingOfShare(id)
  forgetShare(id)
  // The meeting may have been deleted meanwhile.
  if (meetingId) tryOrLog('[share] notes may be offered again', () => endNotesOffer(meetingId))
}

const EMPTY_MS = 60_000

/**
 * Empties the copy of a share whose id isn't known yet, and returns the id that the gateway answers. Returns null if the gateway has no
 * such share, since it never arrived.
 */
async function emptyAtGateway({ kind, title, gatewayKey }: UnansweredShare): Promise<string | null> {
  const body = { kind, source_key: gatewayKey, title, markdown: title, assets: [], recipients: [] }
  try {
    const request = { method: 'POST' as const, body, timeoutMs: EMPTY_MS, failure: NOT_STOPPED }
    return text((await askGateway('/v1/share', request)).id)
  } catch (error) {
    if (error instanceof ShareEndedError) return null
    throw error
  }
}

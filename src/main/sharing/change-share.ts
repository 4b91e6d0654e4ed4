// Changes who has an existing share, and ends it.

import type { ShareRecord } from '../../shared/contract/sharing.ts'
import { errMsg } from '../../shared/text.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import { GATEWAY_UNREACHED } from '../gateway/online.ts'
import { replyOf } from '../gateway/reply.ts'
import { endNotesOffer } from '../meetings/notes-offer.ts'
import { NOBODY_HAS_IT } from './send-share.ts'
import { askGateway, refusalFrom, ShareEndedError, sendToGateway } from './share-gateway.ts'
import { forgetShare, meetingOfShare, saveShare } from './share-records.ts'

const GRANTS_MS = 60_000
const STOP_MS = 10_000

/** Sends a new e-mail with a new link to a person who already has the share. */
export async function resendInvite(id: string, email: string): Promise<ShareRecord> {
  const share = await changeGrants(id, { resend: [email] }, "Couldn't send that email again.")
  if (!share) throw new Error(NOBODY_HAS_IT)
  return share
}

/** Takes the share away from one person. Returns null if nobody else has it, and then also ends the share. */
export async function removeRecipient(id: string, email: string): Promise<ShareRecord | null> {
  const share = await changeGrants(id, { remove: [email] }, "Couldn't update who this is shared with.")
  if (!share) return null
  if (share.recipients.length > 0) return share
  await revokeShare(id).catch((error) =>
    console.warn('[share] a share without recipients could not be ended:', errMsg(error)),
  )
  return null
}

/** Returns null if the share has already ended, such as on another machine. */
async function changeGrants(
  id: string,
  change: { resend: string[] } | { remove: string[] },
  failure: string,
): Promise<ShareRecord | null> {
  const path = `/v1/share/${encodeURIComponent(id)}/grants`
  const request = { method: 'POST', body: change, timeoutMs: GRANTS_MS, failure } as const
  try {
    return await lastingWork('share', async () => saveShare(await askGateway(path, request)))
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
  const path = `/v1/share/${encodeURIComponent(id)}`
  const response = await sendToGateway(path, { method: 'DELETE', timeoutMs: STOP_MS })
  // The gateway doesn't know a share that has already ended.
  const hasEnded = response.ok || response.status === 404
  if (!hasEnded) throw await refusalFrom(response, "Couldn't stop sharing right now.")
  if (!(await replyOf(response))) throw new Error(GATEWAY_UNREACHED.en)
  const meetingId = meetingOfShare(id)
  forgetShare(id)
  if (meetingId) dismissNotesOffer(meetingId)
}

/** After the user has ended the share of a meeting, Ombrel doesn't offer to send its notes again. */
function dismissNotesOffer(meetingId: string): void {
  try {
    endNotesOffer(meetingId)
  } catch (error) {
    // The meeting may have been deleted meanwhile.
    console.warn('[share] the notes of a meeting may be offered again:', errMsg(error))
  }
}

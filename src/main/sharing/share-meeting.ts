// A meeting is shared with its notes as they were sent before, or as a recap that its sender chooses anew.

import type { ShareOptions, ShareRecord, ShareTarget } from '../../shared/contract/sharing.ts'
import { sourceKeyOf } from '../../shared/share-target.ts'
import { errMsg } from '../../shared/text.ts'
import { USUAL_NOTES } from '../../shared/usual-notes.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import { lastSentNotes } from '../meetings/notes-prompt.ts'
import { buildNotes } from './build-notes.ts'
import { type BuiltNotes, sendShare } from './send-share.ts'
import { senderNameFor } from './sender-name.ts'
import { asSharedBefore, shareStatus } from './share-records.ts'

/** Shares with these people too; without any it gives everybody who has it the copy as it is now. */
export function share(
  target: ShareTarget,
  recipients: string[],
  options: ShareOptions = {},
): Promise<ShareRecord> {
  return lastingWork('share', async () => {
    const notes = target.kind === 'meeting' ? await notesFor(target, recipients, options) : {}
    return sendShare(target, recipients, options, notes)
  })
}

type MeetingTarget = Extract<ShareTarget, { kind: 'meeting' }>

/** Nothing when they can't be built, as while the summary is being written: the plain recap then takes their place. */
async function notesFor(
  target: MeetingTarget,
  recipients: string[],
  options: ShareOptions,
): Promise<BuiltNotes> {
  const { id } = target
  try {
    // What was once sent says nothing about a share that has begun anew since: only its sender's choice counts there.
    const sent = shareStatus(sourceKeyOf(target))?.notesEmail ? lastSentNotes(id) : null
    const { includeNotes, includeTranscript } = asSharedBefore(target) as MeetingTarget
    const sections = {
      ...(sent?.sections ?? USUAL_NOTES),
      notes: includeNotes === true,
      transcript: includeTranscript === true,
    }
    const isByEmail = sent !== null && recipients.length > 0
    const senderName = await senderNameFor(id, options.senderName)
    const { markdown, email } = await buildNotes(id, sections, senderName, isByEmail ? sent.lang : undefined)
    return isByEmail ? { markdown, emailNotes: email } : { markdown }
  } catch (error) {
    console.warn(`[share] the notes could not be built: ${errMsg(error)}`)
    return {}
  }
}

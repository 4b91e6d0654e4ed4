// A meeting is shared with its notes as they were sent before, or as a recap that its sender chooses anew.

import type { ShareOptions, ShareRecord, ShareTarget } from '../../shared/contract/sharing.ts'
import { sourceKeyOf } from '../../shared/knowledge/share-target.ts'
import { USUAL_NOTES } from '../../shared/meetings/usual-notes.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { lastSentNotes } from '../meetings/notes-prompt.ts'
import { buildNotes } from './notes/build-notes.ts'
import { type BuiltNotes, sendShare } from './send-share.ts'
import { senderNameFor } from './sender-name.ts'
import { asSharedBefore, shareStatus } from './share-records.ts'

/** Shares with these people too; without any it gives everybody who has it the copy as it is now. */
export function share(
  target: ShareTarget,
  recipients: string[],
  options: ShareOptions = {},
): Promise<ShareRecord> {
  return lastingWork('share', () =>
    // Whoever is added gets what the others have, so it has to be known by then.
    inTurn(sourceKeyOf(target), async () => {
      const notes = target.kind === 'meeting' ? await notesFor(target, recipients, options) : {}
      return sendShare(target, recipients, options, notes)
    }),
  )
}

/** Whoever chooses what goes along did not see yet that all who are added get the same as the others. */
const JUST_MAILED =
  'The notes of this meeting have just gone out by email. Open its Share again to see what they held and to add people.'

type MeetingTarget = Extract<ShareTarget, { kind: 'meeting' }>

async function notesFor(
  target: MeetingTarget,
  recipients: string[],
  { senderName: typed }: ShareOptions,
): Promise<BuiltNotes> {
  const { id, includeNotes: isChosen } = target
  const senderName = await senderNameFor(id, typed)
  const known = shareStatus(sourceKeyOf(target))
  if (known?.notesEmail) {
    // Who is added gets what the others got. When that can't be built, nothing else may go in its place.
    if (isChosen !== undefined) throw new Error(JUST_MAILED)
    const { sections } = known
    if (!sections)
      throw new Error("Can't tell any more what these notes held — stop sharing, then send them anew.")
    const { email, ...copy } = await buildNotes(id, sections, senderName, lastSentNotes(id)?.lang)
    return recipients.length > 0 ? { copy, emailNotes: email } : { copy }
  }
  // While the summary is being written, a plain recap takes the place of the notes.
  if ((await getMeeting(id))?.summaryDraft) return {}
  const { includeNotes, includeTranscript } = asSharedBefore(target) as MeetingTarget
  const sections = {
    ...USUAL_NOTES,
    notes: includeNotes === true,
    transcript: includeTranscript === true,
  }
  const { email: _, ...copy } = await buildNotes(id, sections, senderName)
  return { copy }
}

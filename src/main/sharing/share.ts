// Shares a page or a meeting with other people. For a meeting they get a recap, and the user chooses whether it
// includes their own notes and the transcript. If its notes have already gone out by email, new people get the same
// notes.

import type { ShareOptions, ShareRecord, ShareTarget } from '../../shared/contract/share.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { sourceKeyOf } from '../../shared/knowledge/share-target.ts'
import { USUAL_NOTES } from '../../shared/meetings/usual-notes.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { lastSentNotes } from '../meetings/notes-offer.ts'
import { buildNotes } from './notes/build-notes.ts'
import { type BuiltNotes, sendShare } from './send-share.ts'
import { senderNameFor } from './sender-name.ts'
import { shareStatus, withEarlierChoices } from './share-records.ts'

/** Shares with more people. Everybody who already has a copy gets the current one, even if `recipients` is empty. */
export function share(
  target: ShareTarget,
  recipients: string[],
  options: ShareOptions = {},
): Promise<ShareRecord> {
  return lastingWork('share', () =>
    // Requests for the same page or meeting run one after the other, since each has to know what earlier recipients
    // got.
    inTurn(sourceKeyOf(target), async () => {
      const notes = target.kind === 'meeting' ? await notesFor(target, recipients, options) : {}
      return sendShare(target, recipients, options, notes)
    }),
  )
}

/**
 * When the notes have gone out by email, new people get the same notes, and there is nothing to choose. A form that
 * was opened before that may still send a choice.
 */
const JUST_MAILED: Texts = {
  en: 'The notes of this meeting have just gone out by email. Open its Share again to see what they held and to add people.',
  zh: '这场会议的纪要刚刚通过邮件发出。重新打开「分享」，可以查看发了什么、添加收件人。',
}
const CONTENT_UNKNOWN: Texts = {
  en: "Can't tell any more what these notes held — stop sharing, then send them anew.",
  zh: '已经无法确定之前发了哪些内容——请先停止分享，再重新发送。',
}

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
    // New people get what the others got. If these notes can't be built again, nothing else may be sent instead.
    if (isChosen !== undefined) throw new ErrorForUser(JUST_MAILED)
    const { sections } = known
    if (!sections) throw new ErrorForUser(CONTENT_UNKNOWN)
    const { email, lang: _, ...copy } = await buildNotes(id, sections, senderName, lastSentNotes(id)?.lang)
    return recipients.length > 0 ? { copy, emailNotes: email } : { copy }
  }
  // No notes can be built while the summary is still being written. `sendShare` then makes a simple recap.
  if ((await getMeeting(id))?.summaryDraft) return {}
  const { includeNotes, includeTranscript } = withEarlierChoices(target) as MeetingTarget
  const sections = {
    ...USUAL_NOTES,
    notes: includeNotes === true,
    transcript: includeTranscript === true,
  }
  const { email: _email, lang: _lang, ...copy } = await buildNotes(id, sections, senderName)
  return { copy }
}

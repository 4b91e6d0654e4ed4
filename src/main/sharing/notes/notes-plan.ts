import type { NotesPlan } from '../../../shared/contract/notes.ts'
import { sourceKeyOf } from '../../../shared/knowledge/share-target.ts'
import { NOTES_OFFERED_MS } from '../../../shared/meetings/usual-notes.ts'
import { workDomainOf } from '../../../shared/work-domain.ts'
import { readSetting, resolveUiLanguage } from '../../foundation/settings.ts'
import { readInvite } from '../../meetings/invite.ts'
import { folderForId } from '../../meetings/meeting-folders.ts'
import { getMeeting } from '../../meetings/meeting-store.ts'
import { isNotesOfferDismissed } from '../../meetings/notes-offer.ts'
import { expectedInvitees } from '../../meetings/speakers/expected-invitees.ts'
import { getIdentity } from '../../service/local-service.ts'
import { shareStatus } from '../share-records.ts'
import { notesLanguage } from './notes-language.ts'
import { splitInvitees } from './who-gets-notes.ts'

/** Returns who can get a meeting's notes, and whether to offer to send them. */
export async function notesPlan(meetingId: string): Promise<NotesPlan> {
  const folder = folderForId(meetingId)
  const [meeting, { email }] = await Promise.all([getMeeting(meetingId), getIdentity()])
  const invite = readInvite(folder)
  const { eligible, skipped, declined } = splitInvitees(invite.invitees, email, resolveUiLanguage())
  const there = expectedInvitees(invite, () => meeting?.participants ?? [])
  const expected = eligible.filter((invitee) => there.includes(invitee))
  const share = shareStatus(sourceKeyOf({ kind: 'meeting', id: meetingId }))
  const hasSummary = Boolean(meeting?.summary?.trim()) && !meeting?.summaryDraft
  // A meeting without a valid date counts as recent: the comparison with NaN is false.
  const isRecent = !(Date.now() - Date.parse(meeting?.startedAt ?? '') >= NOTES_OFFERED_MS)
  const isWanted = readSetting('notesOffer') && !isNotesOfferDismissed(folder)
  return {
    meetingId,
    title: meeting?.title || invite.title,
    invitees: expected,
    others: eligible.filter((invitee) => !expected.includes(invitee)),
    skipped,
    declined,
    ownDomain: workDomainOf(email),
    hasSummary,
    lang: meeting ? notesLanguage(meeting) : 'en',
    offer: isWanted && !share && eligible.length > 0 && isRecent && hasSummary,
    ...(share && {
      shared: { count: share.recipients.length, at: share.updatedAt, recipients: share.recipients },
    }),
  }
}

import { somebodyComesBack } from '../../foundation/system/presence.ts'
import { claimNotesBanner } from '../../meetings/notes-offer.ts'
import { isBannerVisible, showBanner } from '../../windows/banner-window.ts'
import { isLiveWindowVisible } from '../../windows/live-window.ts'
import { notesPlan } from './notes-plan.ts'

const RETRY_MS = 60_000
const RETRIES = 5

/**
 * Shows a banner with the offer to send a meeting's notes to its invitees, once for each meeting, when the summary is
 * ready. Shows none while the live window is open, since that has the offer itself. If another banner is open, tries
 * again later.
 */
export async function offerNotes(meetingId: string, retries = RETRIES): Promise<void> {
  // While the user is away, the banner of a reminder may stay open for longer than all retries take.
  await somebodyComesBack()
  const { offer, title, invitees, others } = await notesPlan(meetingId)
  if (!offer || isLiveWindowVisible()) return
  if (isBannerVisible()) {
    if (retries > 0) setTimeout(() => offerNotes(meetingId, retries - 1).catch(() => {}), RETRY_MS).unref()
    return
  }
  if (claimNotesBanner(meetingId)) {
    showBanner({ kind: 'notes', meetingId, title, count: (invitees.length > 0 ? invitees : others).length })
  }
}

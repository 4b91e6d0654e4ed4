import { somebodyComesBack } from '../../foundation/system/presence.ts'
import { claimNotesBanner } from '../../meetings/notes-prompt.ts'
import { isBannerVisible, showBanner } from '../../windows/banner-window.ts'
import { isLiveWindowVisible } from '../../windows/live-window.ts'
import { notesPlan } from './notes-plan.ts'

const RETRY_MS = 60_000
const RETRIES = 5

/** Offers once to send a meeting's notes, when its summary is ready. The live window makes the offer itself. */
export async function offerNotes(meetingId: string, retries = RETRIES): Promise<void> {
  // Reminders may be waiting on the screen for the user, and would outlast all tries.
  await somebodyComesBack()
  const { offer, title, invitees } = await notesPlan(meetingId)
  if (!offer || isLiveWindowVisible()) return
  if (isBannerVisible()) {
    if (retries > 0) setTimeout(() => offerNotes(meetingId, retries - 1).catch(() => {}), RETRY_MS).unref()
    return
  }
  if (claimNotesBanner(meetingId)) {
    showBanner({ kind: 'notes', meetingId, title, count: invitees.length })
  }
}

// A recording that ends itself in silence is told of where the user is looking: before, while the live window with its
// countdown is closed, and after. Both cards offer to go on.

import type { BannerPayload } from '../../shared/contract/calendar.ts'
import { MEETING_TYPES } from '../../shared/meetings/meeting-type-labels.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { storedMeetingType } from '../meetings/meeting-type.ts'
import { closeBanner, showBanner } from '../windows/banner-window.ts'
import { isLiveWindowVisible } from '../windows/live-window.ts'
import { sendToMainWindowQuiet } from '../windows/main-window.ts'
import { startRecording } from './start-stop.ts'

let countdown: BannerPayload | null = null

/** Once for each countdown: whoever has put the card away knows. */
export function showCountdown(title: string, endsAt: number): void {
  if (isLiveWindowVisible()) dropCountdown()
  else if (!countdown) show({ kind: 'silence', title, endsAt })
}

function show(card: BannerPayload): void {
  countdown = card
  showBanner(card)
}

export function dropCountdown(): void {
  if (countdown) closeBanner(countdown)
  countdown = null
}

const ENDED = 'Nobody has spoken for a while, so the recording was wrapped up. The notes are on their way.'

export function tellSilentEnd(meetingId: string, title: string): void {
  sendToMainWindowQuiet('recording:notice', { text: ENDED, meetingId })
  showBanner({ kind: 'ended', meetingId, title })
}

/** The meeting went on after all: another recording in the same languages, under the same name. */
export async function recordOn(meetingId: string, title: string): Promise<void> {
  const folder = folderForId(meetingId)
  const session = readSession(folder)
  await startRecording({
    title,
    language: session?.language,
    alsoSpoken: session?.also_spoken,
    summaryLanguage: session?.summary_language,
    wiki: session?.wiki,
    meetingType: MEETING_TYPES.find((type) => type === storedMeetingType(folder)),
    source: 'banner',
  })
}

// Cards for a recording that ends because nobody speaks: one with a countdown before the end, while the live window is
// closed, and one after the end. With both, the user can go on recording.

import type { BannerPayload } from '../../shared/contract/banner.ts'
import { MEETING_TYPES } from '../../shared/meetings/meeting-type-labels.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { storedMeetingType } from '../meetings/meeting-type.ts'
import { closeBanner, showBanner } from '../windows/banner-window.ts'
import { isLiveWindowVisible } from '../windows/live-window.ts'
import { sendToMainWindowQuiet } from '../windows/main-window.ts'
import { perRecording, type Recording } from './recorder.ts'
import { startRecording } from './start-stop.ts'

const countdownOf = perRecording(() => ({ card: null as BannerPayload | null }))

/** Shows the card with the countdown, once: when the user has closed the card, it stays closed. */
export function showCountdown(recording: Recording, endsAt: number): void {
  const countdown = countdownOf(recording)
  if (isLiveWindowVisible()) dropCountdown(recording)
  else if (!countdown.card) {
    countdown.card = { kind: 'silence', title: recording.title, endsAt }
    showBanner(countdown.card)
  }
}

export function dropCountdown(recording: Recording): void {
  const countdown = countdownOf(recording)
  if (countdown.card) closeBanner(countdown.card)
  countdown.card = null
}

const ENDED = {
  en: 'Nobody has spoken for a while, so the recording was wrapped up. The notes are on their way.',
  zh: '有一阵子没人说话，录音已自动结束。纪要马上就好。',
}

export function tellSilentEnd({ id: meetingId, title }: Recording): void {
  sendToMainWindowQuiet('recording:notice', { text: ENDED[resolveUiLanguage()], meetingId })
  showBanner({ kind: 'ended', meetingId, title, endedAt: Date.now() })
}

/**
 * Starts another recording with the name and the settings of one that has ended, for a meeting that goes on after all.
 */
export async function recordAgain(meetingId: string, title: string): Promise<void> {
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

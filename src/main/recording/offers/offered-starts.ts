// Starts recordings that Ombrel has offered: of a call that it noticed, of an event in the calendar, or of a meeting
// that goes on after its recording ended.

import type { OfferToRecord } from '../../../shared/contract/banner.ts'
import type { StartResult } from '../../../shared/contract/calendar.ts'
import { mayGoOn } from '../../../shared/meetings/meeting-status.ts'
import { recordingTitle } from '../../../shared/meetings/meeting-titles.ts'
import { isStartCancelled } from '../../../shared/meetings/start-cancelled.ts'
import { isWithin } from '../../foundation/is-within.ts'
import { openExternalSafe } from '../../foundation/network/links.ts'
import { isRecordingOn } from '../../foundation/running-work.ts'
import { meetingDefaults } from '../../memory/learning/habits.ts'
import {
  closeBanner,
  getBannerPayload,
  hideOffer,
  isOfferToRecord,
  showOfferAgain,
} from '../../windows/banner-window.ts'
import { showLiveWindow } from '../../windows/live-window.ts'
import { hidePopover } from '../../windows/popover.ts'
import { recordAgain } from '../silence-cards.ts'
import { snoozeSilenceWrapUp } from '../silence-watch.ts'
import { startFailureText } from '../start-failure.ts'
import { usualMeetingLanguage } from '../start-session.ts'
import { startRecording } from '../start-stop.ts'

interface EventToRecord {
  title: string
  meetingUrl?: string
}

/** Does what the button of the banner says. When the recording could not be started, the banner comes back. */
export async function startFromBanner(): Promise<StartResult> {
  const card = getBannerPayload()
  if (card.kind === 'silence') {
    snoozeSilenceWrapUp()
    return { ok: true }
  }
  // Other cards have no such button: this one has just covered the card that was clicked, which shows again after it.
  return isOfferToRecord(card) ? acceptOffer(card) : { ok: false, cancelled: true }
}

async function acceptOffer(offer: OfferToRecord): Promise<StartResult> {
  hideOffer(offer)
  if (isRecordingOn()) {
    if (offer.kind === 'calendar' && offer.meetingUrl) openExternalSafe(offer.meetingUrl)
    showLiveWindow()
    closeBanner(offer)
    return { ok: false, cancelled: true }
  }
  try {
    await startOffered(offer)
  } catch (error) {
    showOfferAgain()
    if (isStartCancelled(error)) return { ok: false, cancelled: true }
    console.error('[banner] start failed:', error)
    return { ok: false, error: startFailureText(error) }
  }
  closeBanner(offer)
  hidePopover()
  return { ok: true }
}

/** Joins the call of an event and records it. */
export async function recordEvent(event: EventToRecord): Promise<StartResult> {
  try {
    await joinAndRecord(event)
  } catch (error) {
    return isStartCancelled(error)
      ? { ok: false, cancelled: true }
      : { ok: false, error: startFailureText(error) }
  }
  return { ok: true }
}

async function startOffered(offer: OfferToRecord): Promise<void> {
  if (offer.kind === 'calendar') return joinAndRecord(offer)
  if (offer.kind === 'ended' && mayGoOn(offer.endedAt)) return recordAgain(offer.meetingId, offer.title)
  const title = offer.kind === 'meeting' && offer.app ? `${offer.app} meeting` : 'Meeting'
  await startRecording({ title, language: usualMeetingLanguage(), source: 'banner' })
}

async function joinAndRecord({ title, meetingUrl }: EventToRecord): Promise<void> {
  // While another recording runs, this one will be refused, so its call is not opened either.
  if (meetingUrl && !isRecordingOn()) openCall(meetingUrl)
  const { type: meetingType, language = usualMeetingLanguage() } = meetingDefaults(title) ?? {}
  await startRecording({ title: recordingTitle(title), language, meetingType, source: 'calendar' })
  openedCall = null
}

/** After a failed start, the user needs no longer than this to try again. */
const RETRY_MS = 5 * 60_000

/** The call that was opened for a recording which has not started yet. */
let openedCall: { url: string; at: number } | null = null

/** Opens a call in the browser, but not once more when the user tries again to record it. */
function openCall(url: string): void {
  if (openedCall?.url === url && isWithin(RETRY_MS, openedCall.at)) return
  openExternalSafe(url)
  openedCall = { url, at: Date.now() }
}

// Notices when a call begins in a meeting application, and offers to record it. An offer without a call is worse than
// one that comes late.

import { appOfCall, type CallApp } from '../../../shared/meetings/call-apps.ts'
import { errMsg } from '../../../shared/text.ts'
import { isRecordingOn, runningWork, setRunningWork } from '../../foundation/running-work.ts'
import { readSetting } from '../../foundation/settings.ts'
import { isSomebodyThere, somebodyComesBack } from '../../foundation/system/presence.ts'
import { getActiveSessionOrThrow } from '../../service/active-session.ts'
import { getIdentity } from '../../service/local-service.ts'
import { closeBanner, closeCards, getBannerPayload, showBanner } from '../../windows/banner-window.ts'
import { appearedApps, lookForSigns, presentApps, type Signs } from './call-signs.ts'

const POLL_MS = 5000
/** After the user has declined, no other call in the same application is offered for this long. */
const COOLDOWN_MS = 30 * 60_000

let isStarted = false
let isLooking = false
let signs: Signs = new Map()
/** Whether somebody has been signed in since Ombrel was started. */
let wasSignedIn = false
/** For each meeting application, when its calls may be offered again. */
const quietUntil = new Map<string, number>()

export function startDetector(): void {
  if (isStarted) return
  isStarted = true
  void isKnownUser()
  setInterval(lookUnlessBusy, POLL_MS).unref()
  void lookUnlessBusy()
}

/** Closes the banner, as the user wishes. */
export function dismissBanner(): void {
  const shown = getBannerPayload()
  // Somebody who has declined a meeting of the calendar isn't asked again when they join its call.
  const app = shown.kind === 'calendar' && appOfCall(shown.meetingUrl ?? '')?.name
  if (app) beQuietAbout(app)
  endBanner()
}

/** Closes the banner. When it offered to record a call, no other call in that application is offered for a while. */
function endBanner(): void {
  const shown = getBannerPayload()
  if (shown.kind === 'meeting') beQuietAbout(shown.app)
  closeBanner(shown)
}

function beQuietAbout(app: string): void {
  quietUntil.set(app, Date.now() + COOLDOWN_MS)
}

/**
 * Called when the banner has been shown for long enough. Closes it and returns true when somebody was there to see it.
 * Otherwise waits until somebody comes back, and returns false.
 */
export async function expireBanner(): Promise<boolean> {
  const isSeen = isSomebodyThere()
  if (isSeen) endBanner()
  else await somebodyComesBack()
  return isSeen
}

/** Looks for calls, unless the look before is still waiting for a browser. */
async function lookUnlessBusy(): Promise<void> {
  if (isLooking) return
  isLooking = true
  try {
    await lookForCalls()
  } catch (error) {
    // The next look finds the same call again.
    console.warn('[detector] tick failed:', errMsg(error))
  } finally {
    isLooking = false
  }
}

/** Looks for calls once, and offers to record one that has just begun. */
export async function lookForCalls(): Promise<void> {
  if (runningWork.isRecording) {
    // During a recording there is nothing to offer. Afterwards, calls that were already running are not offered.
    signs = new Map()
    return
  }
  const found = await lookForSigns(signs)
  const present = presentApps(found)
  setRunningWork({ isInCall: present.some((app) => app.isOnlyInCalls) })
  if (!runningWork.isStartInFlight) endOldOffer(present)
  const begun = appearedApps(signs, found).find(({ name }) => (quietUntil.get(name) ?? 0) <= Date.now())
  if (begun && readSetting('autoDetect')) await offer(begun.name)
  signs = found
}

/** Closes the offer of a call that has ended, which may still be waiting for a user who was away. */
function endOldOffer(present: CallApp[]): void {
  closeCards(
    (card) => card.kind === 'meeting' && !!card.app && !present.some(({ name }) => name === card.app),
  )
}

async function offer(app: string): Promise<void> {
  const isRecorded = (await getActiveSessionOrThrow()) !== null
  const isKnown = await isKnownUser()
  if (isRecorded || isRecordingOn()) return
  console.log(
    `[detector] candidate="${app}" → ${isKnown ? 'showing banner' : 'suppressed (never signed in)'}`,
  )
  if (isKnown) showBanner({ kind: 'meeting', app })
}

async function isKnownUser(): Promise<boolean> {
  const { signedIn } = await getIdentity()
  wasSignedIn ||= signedIn
  return wasSignedIn
}

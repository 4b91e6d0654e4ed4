// Notices a call that begins in a meeting application, and offers to record it. A false offer is worse than a late one.

import { errMsg } from '../../../shared/text.ts'
import { runningWork, setRunningWork } from '../../foundation/running-work.ts'
import { getRecordingConsentSettings } from '../../foundation/settings.ts'
import { isSomebodyThere, somebodyComesBack } from '../../foundation/system/presence.ts'
import { getActiveSessionOrThrow } from '../../service/active-session.ts'
import { getIdentity } from '../../service/local-service.ts'
import { closeBanner, getBannerPayload, showBanner } from '../../windows/banner-window.ts'
import { appearedApps, type CallApp, lookForSigns, presentApps, type Signs } from './call-apps.ts'

const POLL_MS = 5000
/** Whoever said no once is left in peace for this long. */
const COOLDOWN_MS = 30 * 60_000

let isStarted = false
let isLooking = false
let signs: Signs = new Map()
/** Since the application was started. */
let wasSignedIn = false
/** When the calls of an application may be offered again. */
const quietUntil = new Map<string, number>()

export function startDetector(): void {
  if (isStarted) return
  isStarted = true
  void isKnownUser()
  setInterval(look, POLL_MS).unref()
  void look()
}

/** Closes the banner. The application whose call it offered to record is not offered again for a while. */
export function dismissBanner(): void {
  const shown = getBannerPayload()
  if (shown.kind === 'meeting') quietUntil.set(shown.app, Date.now() + COOLDOWN_MS)
  closeBanner(shown)
}

/** Closes the banner after its time, unless nobody was there to see it: then it waits for somebody, and answers false. */
export async function expireBanner(): Promise<boolean> {
  const isSeen = isSomebodyThere()
  if (isSeen) dismissBanner()
  else await somebodyComesBack()
  return isSeen
}

/** Browsers may take longer to answer than the next look waits. */
async function look(): Promise<void> {
  if (isLooking) return
  isLooking = true
  try {
    await lookForCalls()
  } catch (error) {
    // The same call is judged again at the next look.
    console.warn('[detector] tick failed:', errMsg(error))
  } finally {
    isLooking = false
  }
}

/** One look. */
export async function lookForCalls(): Promise<void> {
  if (runningWork.isRecording) {
    // Nobody needs to know meanwhile, and what runs when the recording ends is no news.
    signs = new Map()
    return
  }
  const found = await lookForSigns(signs)
  const present = presentApps(found)
  setRunningWork({ isInCall: present.some((app) => app.isOnlyInCalls) })
  if (!runningWork.isStartInFlight) endOldOffer(present)
  const begun = appearedApps(signs, found).find(({ name }) => (quietUntil.get(name) ?? 0) <= Date.now())
  if (begun && getRecordingConsentSettings().autoDetect) await offer(begun.name)
  signs = found
}

/** An offer waits for whoever is away, but not for longer than its call lasts. */
function endOldOffer(present: CallApp[]): void {
  const shown = getBannerPayload()
  const isOld = shown.kind === 'meeting' && shown.app && !present.some(({ name }) => name === shown.app)
  if (isOld) closeBanner(shown)
}

async function offer(app: string): Promise<void> {
  const isRecorded = (await getActiveSessionOrThrow()) !== null
  const isKnown = await isKnownUser()
  if (isRecorded || runningWork.isRecording || runningWork.isStartInFlight) return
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

// During a meeting, Ombrel can read the text on the shared screen. This module has the live window's state of that, and the
// actions of its controls.

import { create } from 'zustand'
import type { LiveSharing } from '../../../src/shared/contract/live.ts'
import type { ScreenTextState } from '../../../src/shared/contract/screen-text.ts'
import { recallCount, rememberText } from '../../app/remembered.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'
import { useLive } from '../recording.ts'

const HINT_SEEN = 'ombrel.screenHintSeen'
const OFFER_DISMISSED = 'ombrel.screenNudgeDismissed'
/** Meetings are counted when they begin, so the hint about privacy is shown in one meeting less than this. */
export const MOST_HINTS = 3

export interface ScreenText {
  sessionId: string | null
  /** Null until the core has answered. */
  screen: ScreenTextState | null
  sharing: LiveSharing | null
  isBusy: boolean
  /** The number of meetings in which the hint about privacy could be shown. */
  hintSeen: number
  /** How often the user has dismissed the offer to read the shared screen. */
  offerDismissed: number
  /** The user has dismissed the offer in this meeting. */
  isOfferHidden: boolean
}

export const useScreenText = create<ScreenText>(() => ({
  sessionId: null,
  screen: null,
  sharing: null,
  isBusy: false,
  hintSeen: recallCount(HINT_SEEN),
  offerDismissed: recallCount(OFFER_DISMISSED),
  isOfferHidden: false,
}))

/** Keeps the state up to date with the running meeting. Returns a function that stops this. */
export function followScreenText(): () => void {
  const update = () => switchTo(useLive.getState().live?.state.session?.id ?? null)
  update()
  return together(
    useLive.subscribe(update),
    ombrel.screenText.onState(takeScreen),
    ombrel.screenText.onSharing(takeSharing),
  )
}

function switchTo(sessionId: string | null): void {
  if (sessionId === useScreenText.getState().sessionId) return
  useScreenText.setState({ sessionId, screen: null, sharing: null, isBusy: false, isOfferHidden: false })
  if (!sessionId) return
  countHint()
  // A state that the core has pushed in the meantime is newer than these answers.
  ombrel.screenText
    .state(sessionId)
    .then((screen) => useScreenText.getState().screen ?? takeScreen(screen), ignore)
  ombrel.screenText
    .sharing()
    .then((sharing) => sharing && !useScreenText.getState().sharing && takeSharing(sharing), ignore)
}

/** When a request fails, the controls simply stay as they are. */
const ignore = () => {}

function countHint(): void {
  const hintSeen = useScreenText.getState().hintSeen + 1
  if (hintSeen > MOST_HINTS) return
  useScreenText.setState({ hintSeen })
  rememberText(HINT_SEEN, String(hintSeen))
}

function takeScreen(screen: ScreenTextState): void {
  if (screen.sessionId === useScreenText.getState().sessionId) useScreenText.setState({ screen })
}

function takeSharing(sharing: LiveSharing): void {
  if (sharing.sessionId === useScreenText.getState().sessionId) useScreenText.setState({ sharing })
}

export async function toggleScreen(): Promise<void> {
  const { sessionId, screen, isBusy } = useScreenText.getState()
  if (!sessionId || isBusy) return
  useScreenText.setState({ isBusy: true })
  await ombrel.screenText.set(sessionId, !screen?.on).then(takeScreen, ignore)
  if (useScreenText.getState().sessionId === sessionId) useScreenText.setState({ isBusy: false })
}

/** Opens the system settings. When the user allows Ombrel there to record the screen, reading begins by itself. */
export function allowScreen(): void {
  const { sessionId } = useScreenText.getState()
  if (sessionId) ombrel.screenText.allow(sessionId).then(takeScreen, ignore)
}

export function readWindowInFront(): void {
  const { sessionId } = useScreenText.getState()
  if (sessionId) ombrel.screenText.front(sessionId, true).then(takeScreen, ignore)
}

export function dismissOffer(): void {
  const offerDismissed = useScreenText.getState().offerDismissed + 1
  useScreenText.setState({ offerDismissed, isOfferHidden: true })
  rememberText(OFFER_DISMISSED, String(offerDismissed))
}

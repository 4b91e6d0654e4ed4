// What the live window knows of the reading of the meeting's screen, and what the user can do about it.

import { create } from 'zustand'
import type { LiveSharing, ScreenTextState } from '../../../src/shared/contract/recording.ts'
import { recallCount, rememberText } from '../../app/remembered.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'
import { useLive } from '../recording.ts'

const HINT_SEEN = 'ombrel.screenHintSeen'
const OFFER_DISMISSED = 'ombrel.screenNudgeDismissed'
/** Counted at the beginning of a meeting, so the hint about privacy shows in one meeting less. */
export const MOST_HINTS = 3

export interface ScreenText {
  sessionId: string | null
  /** null until the core has told it. */
  screen: ScreenTextState | null
  sharing: LiveSharing | null
  isBusy: boolean
  /** The meetings in which the hint about privacy was due. */
  hintSeen: number
  /** How often the user did not want slides to be read. */
  offerDismissed: number
  /** Not in this meeting either. */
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

/** Answers the function that ends it. */
export function followScreenText(): () => void {
  const turn = () => turnTo(useLive.getState().live?.state.session?.id ?? null)
  turn()
  return together(
    useLive.subscribe(turn),
    ombrel.screenText.onState(takeScreen),
    ombrel.screenText.onSharing(takeSharing),
  )
}

function turnTo(sessionId: string | null): void {
  if (sessionId === useScreenText.getState().sessionId) return
  useScreenText.setState({ sessionId, screen: null, sharing: null, isBusy: false, isOfferHidden: false })
  if (!sessionId) return
  countHint()
  // What was pushed meanwhile is newer than the answers.
  ombrel.screenText
    .state(sessionId)
    .then((screen) => useScreenText.getState().screen ?? takeScreen(screen), ignore)
  ombrel.screenText
    .sharing()
    .then((sharing) => sharing && !useScreenText.getState().sharing && takeSharing(sharing), ignore)
}

/** The controls stay as they are. */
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

/** Leads to the system's settings; the reading begins by itself once it is allowed there. */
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

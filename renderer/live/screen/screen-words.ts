// The texts about the reading of the shared screen: the status beside its switch, the tooltip and the hints.

import type { ScreenTextState } from '../../../src/shared/contract/recording.ts'
import { counted } from '../../../src/shared/counts.ts'
import { clip } from '../../../src/shared/text.ts'
import { MOST_HINTS, type ScreenText } from './screen-text.ts'

const WHY =
  'It helps the summary spell names, products and numbers the way your slides and docs write them, and know what was being shown.'
const WHERE =
  'Read on this Mac, text only — no screenshot is ever kept. The text is stored on this Mac with the meeting and its Knowledge page, and goes to the AI the way the transcript does: for the summary, and when you ask Ombrel about this meeting or what it remembers.'
export const WHY_AND_WHERE = `${WHY} ${WHERE}`

const WINDOW_LENGTH = 24

/** Returns the short text beside the switch. */
export function statusOf(screen: ScreenTextState | null): string {
  if (!screen?.on) return ''
  if (screen.error) return 'not reading'
  if (screen.warming) return 'starting…'
  if (screen.idle) return ''
  return screen.window ? `${clip(screen.window, WINDOW_LENGTH)} · ${screen.lines}` : String(screen.lines)
}

export function explain(screen: ScreenTextState | null): string {
  if (screen?.on) {
    const { window, frontWindow, lines, error } = screen
    const where = window ? `"${window}"` : 'the meeting window'
    const front = frontWindow ? ' (the window in front — no meeting app is on screen)' : ''
    const problem = error ? ` · ${error}` : ''
    return `Every 6 s Ombrel reads the text on ${where}${front} — ${counted(lines, 'line')} so far${problem}. ${WHY_AND_WHERE} Switch off for this meeting here, or for all meetings in Settings.`
  }
  if (screen?.needsPermission) {
    return 'Reading the screen needs Screen Recording for Ombrel — System Settings → Privacy & Security → Screen Recording. Then switch this on.'
  }
  return `Read the shared screen: every 6 s Ombrel reads the text on the meeting window (slides, docs). ${WHY_AND_WHERE}`
}

/** At most one hint is shown at a time, below the switch. */
export type ScreenHint =
  { kind: 'offer' | 'error' | 'privacy' | 'purpose'; text: string } | { kind: 'permission' | 'front' }

const FIRST_LINES = 3
/** If Ombrel can't see whether a screen is shared, it assumes so after this many lines of the transcript. */
const LIKELY_LINES = 6
const MOST_DISMISSALS = 2

/** `heard` is the number of lines in the transcript. */
export function hintOf(state: ScreenText, heard: number): ScreenHint | null {
  const { screen, hintSeen } = state
  if (!screen) return null
  // The error comes before the check of `on`, because it also tells why the reading has stopped by itself.
  if (screen.error) return { kind: 'error', text: screen.error }
  if (!screen.on) {
    if (!screen.needsPermission) return null
    return isOfferDue(state, heard) ? { kind: 'offer', text: offerText(state) } : { kind: 'permission' }
  }
  if (screen.idle && !screen.allowFront) return { kind: 'front' }
  if (hintSeen < MOST_HINTS) {
    return {
      kind: 'privacy',
      text: 'Screen read on this Mac into text, for better notes. No picture is uploaded.',
    }
  }
  if (screen.idle || heard >= FIRST_LINES) return null
  return {
    kind: 'purpose',
    text: 'Text only, no picture is kept — helps the summary get names and terms right.',
  }
}

function isOfferDue({ sharing, offerDismissed, isOfferHidden }: ScreenText, heard: number): boolean {
  if (isOfferHidden || offerDismissed >= MOST_DISMISSALS) return false
  return sharing?.on || (sharing?.axAvailable === false && heard >= LIKELY_LINES)
}

function offerText({ sharing }: ScreenText): string {
  const who = sharing?.on
    ? `${sharing.who ? `${sharing.who} is sharing a screen.` : 'A screen is being shared.'} `
    : ''
  return `${who}Read the slides into the notes? Text only, recognized on this Mac — no image leaves it.`
}

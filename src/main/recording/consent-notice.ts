// The consent card reminds the user to tell the others that they are recorded. Before a start, the recording waits
// until the user has answered it; when another program has started the recording, the card is shown beside it.

import type { ConsentPayload } from '../../shared/contract/consent.ts'
import type { RecordingSource } from '../../shared/contract/recording.ts'
import { changeSettings, readSetting } from '../foundation/settings.ts'
import { closeConsentWindow, getConsentNoticePayload, showConsentWindow } from '../windows/consent-window.ts'
import { sendToMainWindowQuiet } from '../windows/main-window.ts'
import { hidePopover } from '../windows/popover.ts'

/** Passes the user's decision to the start that waits for it. At most one start is under way. */
let answerWaiting: ((ok: boolean) => void) | null = null

/**
 * Returns true when the recording may start: at once where no card is needed, or else after the user has confirmed it.
 */
export async function confirmRecordingStart(title: string, source: RecordingSource): Promise<boolean> {
  if (!consentCardDue()) return true
  const notice: ConsentPayload = { mode: 'pending', title, source }
  // The window in which the user asked for the recording makes room for the card.
  hidePopover()
  sendToMainWindowQuiet('consent:payload', notice)
  const answer = new Promise<boolean>((resolve) => {
    answerWaiting = resolve
  })
  showConsentWindow(notice, { focus: true, onClosed: noticeClosed })
  return answer
}

/** Until the user has confirmed the card once, it is shown each time, and later only if they want that. */
function consentCardDue(): boolean {
  const isWanted = readSetting('consentEveryTime') || !readSetting('consentAcknowledged')
  return readSetting('consentNotice') && isWanted
}

export function decideConsentNotice(ok: boolean, { everyTime }: { everyTime?: boolean } = {}): void {
  const answer = takeWaiting()
  closeConsentWindow()
  if (!answer) return
  try {
    if (ok) {
      changeSettings({
        consentAcknowledged: true,
        ...(everyTime !== undefined && { consentEveryTime: everyTime }),
      })
    }
  } finally {
    answer(ok)
  }
}

export function showExternalStartNotice(sessionId: string, title: string): void {
  if (!readSetting('consentNotice') || answerWaiting) return
  showConsentWindow({ mode: 'external', title, sessionId }, { focus: false, onClosed: noticeClosed })
}

export function dropExternalNotice(sessionId: string): void {
  const shown = getConsentNoticePayload()
  if (shown?.mode === 'external' && shown.sessionId === sessionId) closeConsentWindow()
}

/**
 * Called when the user has closed the card, which counts as "no" for a start that waits. The card may have been about
 * another recording.
 */
function noticeClosed(): void {
  takeWaiting()?.(false)
}

function takeWaiting(): ((ok: boolean) => void) | null {
  const answer = answerWaiting
  answerWaiting = null
  return answer
}

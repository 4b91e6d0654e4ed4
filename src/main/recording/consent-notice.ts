// Nobody but the user can tell the others that they are recorded. A card reminds them: before a start, which waits for
// the answer, and beside a recording that something else has started.

import type { ConsentPayload, RecordingSource } from '../../shared/contract/recording.ts'
import { consentCardDue } from '../../shared/defaults.ts'
import { getRecordingConsentSettings, setRecordingConsentSettings } from '../foundation/settings.ts'
import { closeConsentWindow, getConsentNoticePayload, showConsentWindow } from '../windows/consent-window.ts'
import { sendToMainWindowQuiet } from '../windows/main-window.ts'
import { hidePopover } from '../windows/popover.ts'

/** Answers the start that waits; at most one start is under way. */
let answerWaiting: ((ok: boolean) => void) | null = null

/** True when the start may go on, at once or after the user has confirmed. */
export async function confirmRecordingStart(title: string, source: RecordingSource): Promise<boolean> {
  if (!consentCardDue(getRecordingConsentSettings())) return true
  const notice: ConsentPayload = { mode: 'pending', title, source }
  // What the start was asked for in makes room for the card.
  hidePopover()
  sendToMainWindowQuiet('consent:payload', notice)
  const answer = new Promise<boolean>((resolve) => {
    answerWaiting = resolve
  })
  showConsentWindow(notice, { focus: true, onClosed: noticeClosed })
  return answer
}

export function decideConsentNotice(ok: boolean, { everyTime }: { everyTime?: boolean } = {}): void {
  const answer = takeWaiting()
  closeConsentWindow()
  if (!answer) return
  try {
    if (ok) {
      setRecordingConsentSettings({
        consentAcknowledged: true,
        ...(everyTime !== undefined && { consentEveryTime: everyTime }),
      })
    }
  } finally {
    answer(ok)
  }
}

export function showExternalStartNotice(sessionId: string, title: string): void {
  if (!getRecordingConsentSettings().consentNotice || answerWaiting) return
  showConsentWindow({ mode: 'external', title, sessionId }, { focus: false, onClosed: noticeClosed })
}

export function dropExternalNotice(sessionId: string): void {
  const shown = getConsentNoticePayload()
  if (shown?.mode === 'external' && shown.sessionId === sessionId) closeConsentWindow()
}

/** The user closed the card. It may have been opened for another recording than the start that waits now. */
function noticeClosed(): void {
  takeWaiting()?.(false)
}

function takeWaiting(): ((ok: boolean) => void) | null {
  const answer = answerWaiting
  answerWaiting = null
  return answer
}

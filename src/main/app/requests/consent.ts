/*
 * Serves the consent notice: its content, the user's decision, and ending the recording from it.
 */
import type { ConsentRequests } from '../../../shared/contract/consent.ts'
import { flag, record, text } from '../../../shared/untrusted.ts'
import { decideConsentNotice } from '../../recording/consent-notice.ts'
import { stopRecording } from '../../recording/start-stop.ts'
import { getConsentNoticePayload } from '../../windows/consent-window.ts'
import type { HandlersOf } from './handlers.ts'

export const consentHandlers: HandlersOf<ConsentRequests> = {
  'consent:info': getConsentNoticePayload,
  'consent:decide': (ok, options) => {
    // A missing choice stays undefined, so it isn't mistaken for false.
    const { everyTime } = record(options)
    decideConsentNotice(flag(ok), { everyTime: typeof everyTime === 'boolean' ? everyTime : undefined })
  },
  'consent:endRecording': async (id) => {
    // The notice is decided only after the stop; if stopping fails, it stays undecided.
    await stopRecording(text(id))
    decideConsentNotice(false)
  },
}

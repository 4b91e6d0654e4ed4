import type { RecordingRequests } from '../../../shared/contract/recording.ts'
import { getConsentNoticePayload } from '../../windows/consent-window.ts'
import { showLiveWindow } from '../../windows/live-window.ts'
import type { HandlersOf } from './handlers.ts'

export const recordingHandlers: HandlersOf<RecordingRequests> = {
  'live:open': () => showLiveWindow(),
  'consent:info': () => getConsentNoticePayload(),
}

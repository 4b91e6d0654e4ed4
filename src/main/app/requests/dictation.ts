import type { DictationRequests } from '../../../shared/contract/dictation.ts'
import { flag } from '../../../shared/untrusted.ts'
import { closeBanner, getBannerPayload } from '../../windows/banner-window.ts'
import { setDictationInteractive } from '../../windows/dictation-overlay.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import type { HandlersOf } from './handlers.ts'

export const dictationHandlers: HandlersOf<DictationRequests> = {
  'banner:info': () => getBannerPayload(),
  'banner:openChat': () => {
    sendToMainWindow('open-chat')
    closeBanner()
  },
  'banner:openNotes': () => {
    const shown = getBannerPayload()
    if (shown.kind === 'notes') sendToMainWindow('open-meeting-share', shown.meetingId)
    closeBanner()
  },
  'dictation:setInteractive': (interactive) => setDictationInteractive(flag(interactive)),
}

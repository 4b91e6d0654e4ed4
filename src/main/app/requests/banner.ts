/*
 * Answers the requests of the banner: what it shows, and what follows when it is opened, started,
 * dismissed or has expired.
 */
import type { BannerRequests } from '../../../shared/contract/banner.ts'
import { dismissBanner, expireBanner } from '../../recording/offers/call-detector.ts'
import { startFromBanner } from '../../recording/offers/offered-starts.ts'
import { closeBanner, getBannerPayload, openFromBanner } from '../../windows/banner-window.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import type { HandlersOf } from './handlers.ts'

export const bannerHandlers: HandlersOf<BannerRequests> = {
  'banner:info': getBannerPayload,
  'banner:openChat': openFromBanner,
  'banner:openNotes': () => {
    // The payload is read before the banner closes, since it holds the id of the meeting. A banner
    // of another kind is closed without a message to the main window.
    const shown = getBannerPayload()
    if (shown.kind === 'notes') sendToMainWindow('open-meeting-share', shown.meetingId)
    closeBanner()
  },
  'banner:start': startFromBanner,
  'banner:dismiss': dismissBanner,
  'banner:expire': expireBanner,
}

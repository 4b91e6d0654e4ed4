import type { DesktopWindow } from '../../platform/desktop.ts'
import type { BannerPayload } from '../../shared/contract/calendar.ts'
import { openPanel } from './page-window.ts'
import { BANNER, bannerPlace } from './places.ts'
import { workAreaAt } from './work-area.ts'

const NO_BANNER: BannerPayload = { kind: 'meeting', app: '' }

let banner: DesktopWindow | null = null
let payload: BannerPayload = NO_BANNER

/** Shows an offer or a reminder without taking the focus; a second one takes the place of the first. */
export function showBanner(shown: BannerPayload): void {
  payload = shown
  const place = { ...BANNER, ...bannerPlace(workAreaAt(null)) }
  if (banner) {
    banner.setBounds(place)
    banner.send('banner:payload', payload)
    banner.showInactive()
    return
  }
  const window = openPanel({
    route: 'banner',
    ...place,
    movable: false,
    focusable: false,
    level: 'screen-saver',
  })
  window.on('ready-to-show', () => window.showInactive())
  window.on('closed', () => {
    if (banner === window) banner = null
  })
  banner = window
}

export function getBannerPayload(): BannerPayload {
  return payload
}

export function isBannerVisible(): boolean {
  return banner?.isVisible() ?? false
}

export function closeBanner(): void {
  const window = banner
  banner = null
  payload = NO_BANNER
  window?.close()
}

/** Hides the banner while a recording starts from it; a failed start shows it again. */
export function hideBanner(): void {
  banner?.hide()
}

export function showBannerAgain(): void {
  banner?.showInactive()
}

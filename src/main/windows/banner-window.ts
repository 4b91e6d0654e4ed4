import type { DesktopWindow } from '../../platform/desktop.ts'
import type { BannerPayload } from '../../shared/contract/calendar.ts'
import { openPanel, whenLoaded } from './page-window.ts'
import { BANNER, bannerPlace } from './window-places.ts'
import { workAreaAt } from './work-area.ts'

const NO_BANNER: BannerPayload = { kind: 'meeting', app: '' }

let banner: DesktopWindow | null = null
/** The last one shows. Those before it were covered, and each comes back when what covered it has gone. */
let cards: BannerPayload[] = []

/** Shows an offer or a reminder without taking the focus, over the one that shows already. */
export function showBanner(card: BannerPayload): void {
  cards.push(card)
  showLastCard()
}

function showLastCard(): void {
  const place = { ...BANNER, ...bannerPlace(workAreaAt(null)) }
  if (banner) {
    banner.setBounds(place)
    banner.send('banner:payload', getBannerPayload())
    banner.showInactive()
    return
  }
  const options = {
    route: 'banner',
    ...place,
    movable: false,
    focusable: false,
    level: 'screen-saver',
  } as const
  const window = openPanel(options, () => {
    banner = null
    showLastCard()
  })
  whenLoaded(window, () => window.showInactive())
  window.on('closed', () => {
    if (banner === window) banner = null
  })
  banner = window
}

export function getBannerPayload(): BannerPayload {
  return cards.at(-1) ?? NO_BANNER
}

export function isBannerVisible(): boolean {
  return banner?.isVisible() ?? false
}

/** Ends the card that shows, or the given one, which another may cover by now. */
export function closeBanner(card = getBannerPayload()): void {
  cards = cards.filter((other) => other !== card)
  if (cards.length > 0) {
    showLastCard()
    return
  }
  const window = banner
  banner = null
  window?.close()
}

/** Hides the banner while a recording starts from it; a failed start shows it again. */
export function hideBanner(): void {
  banner?.hide()
}

export function showBannerAgain(): void {
  banner?.showInactive()
}

// The banner in the corner of the screen, which shows offers to record and reminders as cards.

import type { DesktopWindow } from '../../platform/desktop.ts'
import type { BannerPayload, OfferToRecord } from '../../shared/contract/banner.ts'
import { sendToMainWindow } from './main-window.ts'
import { openPanel, whenLoaded } from './page-window.ts'
import { BANNER, bannerPlace } from './window-places.ts'
import { workAreaAt } from './work-area.ts'

const OFFERS: Record<OfferToRecord['kind'], true> = { meeting: true, calendar: true, ended: true }

export function isOfferToRecord(card: BannerPayload): card is OfferToRecord {
  return card.kind in OFFERS
}

const NO_BANNER: BannerPayload = { kind: 'meeting', app: '' }

let banner: DesktopWindow | null = null
/** Only the last card is visible. Each of the others shows again when those that cover it have been closed. */
let cards: BannerPayload[] = []
/** The offer whose recording is starting. It stays hidden, and shows again only if the start fails. */
let accepted: BannerPayload | null = null

/** What a click on a card does, for those that don't lead to the chat. */
const openings = new WeakMap<BannerPayload, () => void>()

/** Shows a card over the one that is visible, without taking the keyboard's focus. */
export function showBanner(card: BannerPayload, onOpen?: () => void): void {
  if (onOpen) openings.set(card, onOpen)
  cards = [...cards.filter((other) => !isEarlierOf(card, other)), card]
  showLastCard()
}

/** Who was away for days wants to read only the latest card of a routine. */
function isEarlierOf(card: BannerPayload, other: BannerPayload): boolean {
  return card.kind === 'reminder' && other.kind === 'reminder' && !!card.task && card.task === other.task
}

function showLastCard(): void {
  const place = { ...BANNER, ...bannerPlace(workAreaAt(null)) }
  if (banner) {
    banner.setBounds(place)
    banner.send('banner:payload', getBannerPayload())
    showUnlessAccepted(banner)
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
  whenLoaded(window, () => showUnlessAccepted(window))
  window.on('closed', () => {
    if (banner === window) banner = null
  })
  banner = window
}

function showUnlessAccepted(window: DesktopWindow): void {
  if (getBannerPayload() === accepted) window.hide()
  else window.showInactive()
}

export function getBannerPayload(): BannerPayload {
  return cards.at(-1) ?? NO_BANNER
}

/** Opens what the visible card leads to, and closes it. */
export function openFromBanner(): void {
  const card = getBannerPayload()
  const open = openings.get(card) ?? (() => sendToMainWindow('open-chat'))
  open()
  closeBanner(card)
}

/** Whether the user can still accept an offer to record, which other cards may cover. */
export function isOfferOpen(): boolean {
  return cards.some(isOfferToRecord)
}

export function isBannerVisible(): boolean {
  return banner?.isVisible() ?? false
}

/** Closes the visible card, or the given one, which others may cover or the user may have closed by now. */
export function closeBanner(card = getBannerPayload()): void {
  closeCards((other) => other === card)
}

/** Closes all cards for which `isOver` returns true, also those that others cover. */
export function closeCards(isOver: (card: BannerPayload) => boolean): void {
  const others = cards.filter((card) => !isOver(card))
  if (others.length === cards.length) return
  cards = others
  if (cards.length > 0) {
    showLastCard()
    return
  }
  const window = banner
  banner = null
  window?.close()
}

/** Hides an offer while its recording starts. If the start fails, `showOfferAgain` shows it again. */
export function hideOffer(offer: OfferToRecord): void {
  accepted = offer
  banner?.hide()
}

export function showOfferAgain(): void {
  accepted = null
  banner?.showInactive()
}

/*
 * Shows notices as cards, the newest on top, and reports how each one ends: clicked or not. `draw`
 * gets the full list each time and compares it by id with the cards it already has, so a card that
 * stays keeps its element and its running timer. A card's own handlers only report; they leave the
 * card in place.
 */
import type { NoticeView, Report } from '../wire.ts'
import { element, eraseGone } from './element.ts'
import { logo } from './logo.ts'
import { labelled, say } from './words.ts'

const SHOWN_MS = 7000

export interface Notices {
  element: HTMLElement
  draw(notices: NoticeView[]): void
}

export function createNotifications(report: (report: Report) => void): Notices {
  const list = element('section', {
    className: 'notices',
    ...labelled({ en: 'Notifications', zh: '通知' }),
    ariaLive: 'polite',
  })
  const drawn = new Map<number, HTMLElement>()

  function open({ id, title, body, link }: NoticeView): HTMLElement {
    const end = (isClicked: boolean) => report({ kind: 'notice', notice: id, isClicked })
    const text = element(
      'span',
      { className: 'text' },
      element('strong', {}, title),
      element('span', {}, body),
    )
    const onclick = () => end(true)
    const face = link
      ? element('a', { href: link, target: '_blank', rel: 'noopener noreferrer', onclick }, logo(), text)
      : element('button', { onclick }, logo(), text)
    const close = element(
      'button',
      { className: 'dismiss', ariaLabel: say({ en: 'Dismiss', zh: '关闭' }), onclick: () => end(false) },
      '×',
    )
    const notice = element('article', { className: 'notice' }, face, close)
    // A notice with a link gets no timer, so it waits for a click or for a list without it.
    if (!link) leaveWhenRead(notice, () => end(false))
    return notice
  }

  return {
    element: list,
    draw(notices) {
      eraseGone(drawn, notices)
      for (const notice of notices) {
        if (drawn.has(notice.id)) continue
        drawn.set(notice.id, open(notice))
        // Within one call, later notices end up above earlier ones.
        list.prepend(drawn.get(notice.id)!)
      }
    },
  }
}

/** Removes a notice after a while, but not while the pointer is on it or the page is hidden. */
function leaveWhenRead(notice: HTMLElement, leave: () => void): void {
  // `document.hidden` is looked at only when the time is up. If the page is hidden after 7
  // seconds, the next look comes at 14.
  const wait = () => setTimeout(() => (document.hidden ? restart() : leave()), SHOWN_MS)
  const restart = () => {
    clearTimeout(timer)
    timer = wait()
  }
  let timer = wait()
  notice.addEventListener('pointerenter', () => clearTimeout(timer))
  // The full time starts again, however little was left when the pointer came.
  notice.addEventListener('pointerleave', restart)
}

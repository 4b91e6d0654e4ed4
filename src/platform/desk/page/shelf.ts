// The shelf at the lower edge shows the minimised windows, or a button to open the application if no window is open.

import type { Report, WindowView } from '../wire.ts'
import { element } from './element.ts'
import { logo } from './logo.ts'
import { labelled, say } from './words.ts'

export interface Shelf {
  element: HTMLElement
  draw(windows: WindowView[]): void
}

export function createShelf(report: (report: Report) => void): Shelf {
  const shelf = element('nav', {
    className: 'shelf',
    ...labelled({ en: 'Minimised windows', zh: '最小化的窗口' }),
  })
  const name = document.title

  return {
    element: shelf,
    draw(windows) {
      const minimised = windows.filter((window) => window.isMinimised)
      // Panels and windows that aren't visible don't count as open here.
      const isEmpty = !windows.some((window) => window.isVisible && !window.options.panel)
      const tiles: { label: string; news: Report }[] = minimised.map(({ id, options }) => ({
        label: options.title || name,
        news: { kind: 'window-button', window: id, button: 'show' },
      }))
      // A minimised window already offers a way back, so the button to open appears only without
      // one.
      if (isEmpty && tiles.length === 0)
        tiles.push({ label: say({ en: `Open ${name}`, zh: `打开 ${name}` }), news: { kind: 'activate' } })
      // With a visible window and none minimised, there is nothing to show and the shelf
      // disappears.
      shelf.hidden = tiles.length === 0
      // The tiles are built anew on each call, so their handlers belong to the current windows.
      shelf.replaceChildren(
        ...tiles.map(({ label, news }) => element('button', { onclick: () => report(news) }, logo(), label)),
      )
    },
  }
}

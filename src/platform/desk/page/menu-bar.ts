/*
 * Builds the desk's top bar: a popover menu behind the document's title, an icon button and a
 * clock. Clicks on menu items and on the icon go through one function that hands them to `report`;
 * nothing is carried out here. The menu stays empty until the first `draw`, which fills it from
 * the shortcuts and afterwards rebuilds it only when its text has changed. The clock runs on its
 * own timer once the page has loaded.
 */
import { dayAndTime, longDate, timeOfDay } from '../../../shared/dates/day-labels.ts'
import type { Report, Shortcut } from '../wire.ts'
import { element } from './element.ts'
import { logo } from './logo.ts'
import { keyLabel } from './shortcuts.ts'
import { labelled, say } from './words.ts'

export interface MenuBar {
  element: HTMLElement
  draw(shortcuts: Shortcut[]): void
  closeMenu(): void
}

export function createMenuBar(report: (report: Report) => void): MenuBar {
  const name = document.title
  const menu = element('div', { id: 'menu', role: 'menu', popover: 'auto', onkeydown: moveInMenu })
  const opener = element('button', { className: 'bar-button name', popoverTargetElement: menu }, name)
  opener.ariaHasPopup = 'menu'
  menu.addEventListener('toggle', ({ newState }) => {
    if (newState === 'open') menu.querySelector<HTMLElement>('[role=menuitem]')?.focus()
  })

  const icon = element('button', {
    id: 'menu-bar-icon',
    className: 'bar-button',
    title: name,
    ...labelled({ en: `${name} in the menu bar`, zh: `菜单栏中的 ${name}` }),
    onclick() {
      // The icon's place in the viewport goes along with the report.
      const { x, y, width, height } = icon.getBoundingClientRect()
      choose({ kind: 'menu-bar-icon', x, y, width, height })
    },
  })
  icon.append(logo())

  const clock = element('time')
  const tell = () => {
    clock.textContent = timeNow()
  }
  const tick = () => {
    tell()
    // Waits for the rest of the current minute, so the clock changes when the minute does: at
    // 12:34:50, 10,000 ms are left. Computing this anew each time keeps delays from adding up.
    setTimeout(tick, 60_000 - (Date.now() % 60_000))
  }
  // The first formatted date takes longer than drawing the rest of the desk, so the clock waits until the windows have loaded.
  addEventListener('load', tick, { once: true })
  // The width decides between the short and the long form of the time.
  addEventListener('resize', tell)

  /** Takes the focus off the menu bar, so that the window that appears can get it. */
  function choose(news: Report): void {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    report(news)
  }

  function item(label: string, news: Report, keys = ''): HTMLElement {
    const onclick = () => {
      // Closing the popover can give the focus back to the opener, so this has to come before
      // `choose` takes the focus away.
      menu.hidePopover()
      choose(news)
    }
    return element(
      'button',
      { role: 'menuitem', className: 'menu-item', onclick },
      label,
      ...(keys ? [element('kbd', {}, keys)] : []),
    )
  }

  let drawn: string | null = null
  return {
    element: element(
      'header',
      { id: 'menu-bar' },
      opener,
      menu,
      element('span', { className: 'gap' }),
      icon,
      clock,
    ),
    closeMenu: () => menu.hidePopover(),
    draw(shortcuts) {
      // Shortcuts without a description get no menu item.
      const named = shortcuts.filter(({ does }) => does)
      const [open, quit] = [
        say({ en: `Open ${name}`, zh: `打开 ${name}` }),
        say({ en: `Quit ${name}`, zh: `退出 ${name}` }),
      ]
      // Stands for everything that the menu shows. The "Open" label is part of it, so a change of
      // language also leads to a new menu.
      const wanted = [open, ...named.map(({ keys, does }) => `${keys} ${does}`)].join()
      if (drawn === wanted) return
      drawn = wanted
      // The clock is still empty before the page has loaded, and must not be filled early from
      // here.
      if (clock.textContent) tell()
      menu.replaceChildren(
        item(open, { kind: 'activate' }),
        element('hr'),
        ...named.map(({ keys, does }) => item(does, { kind: 'shortcut', keys }, keyLabel(keys))),
        element('hr'),
        item(quit, { kind: 'quit' }),
      )
    },
  }
}

function moveInMenu(event: KeyboardEvent): void {
  const items = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role=menuitem]')]
  const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 }
  const step = steps[event.key]
  if (!step) return
  event.preventDefault()
  const place = items.indexOf(document.activeElement as HTMLElement)
  // Wraps around at both ends. With four items, down from the last gives (3 + 1) % 4 = 0, and up
  // from the first gives -1, which `at` takes as the last.
  items.at((place + step) % items.length)?.focus()
}

function timeNow(): string {
  const now = new Date()
  const time = timeOfDay(now)
  if (innerWidth < 600) return time
  return say({ en: dayAndTime(now.getTime()), zh: `${longDate(now, 'zh')} ${time}` })
}

// The stand-in for Electron's `Menu`: the menu bar, and a menu that a right click has opened.

import type { MenuItemConstructorOptions, PopupOptions } from 'electron'
import { app } from './application.ts'
import { hear } from './connection.ts'
import { check, complete, isBoolean, isText } from './strict.ts'
import { BrowserWindow } from './windows.ts'

type Item = MenuItemConstructorOptions & { submenu?: Item[] }

class StandInMenu {
  readonly items: Item[]

  constructor(items: Item[]) {
    this.items = items
  }

  static buildFromTemplate(template: Item[]): StandInMenu {
    template.forEach(checkItem)
    return new StandInMenu(template)
  }

  static setApplicationMenu(menu: StandInMenu): void {
    bar = menu
  }

  popup({ window }: PopupOptions): void {
    check(window && !window.isDestroyed(), 'menu.popup: the window is gone')
    // Nothing is drawn here. The menu is only remembered, so that `rightClick` can list its labels
    // and `choose` can find its items.
    opened = this
  }
}

export const Menu = complete('Menu', StandInMenu)

const NO_ITEMS = new StandInMenu([])
let bar = NO_ITEMS
let opened = NO_ITEMS

function checkItem({ type, label, role, submenu, enabled = true }: Item): void {
  check(isBoolean(enabled), `Menu: ${label} is neither enabled nor disabled`)
  check(type === 'separator' || role || isText(label), 'Invalid template for MenuItem: it has no label')
  submenu?.forEach(checkItem)
}

/**
 * Separators are left out, and a submenu follows its label as a nested list. "File" with "Open", a
 * separator and an item that has only the role "quit" gives ['File', ['Open', 'quit in English']].
 */
const labels = (items: Item[]): unknown[] =>
  items.flatMap(({ type, label, role, submenu }) =>
    type === 'separator' ? [] : [label ?? `${role} in English`, ...(submenu ? [labels(submenu)] : [])],
  )

/**
 * Looks at the given items and one level of submenus, not deeper. A disabled item is skipped, so
 * an enabled one further on with the same label is found instead.
 */
function find(items: Item[], wanted: string): Item | undefined {
  const all = items.flatMap((item) => [item, ...(item.submenu ?? [])])
  return all.find(({ label, enabled = true }) => label === wanted && enabled)
}

hear({
  menus: () => labels(bar.items),
  rightClick(window, clicked) {
    opened = NO_ITEMS
    const { webContents } = BrowserWindow.fromId(window)!
    const nothing = {
      isEditable: false,
      editFlags: {},
      selectionText: '',
      dictionarySuggestions: [],
      frame: null,
    }
    // The listeners run before `emit` returns, so a menu that they open directly is already in
    // `opened` on the next line. Without a `popup`, the list stays empty.
    webContents.emit('context-menu', {}, { ...nothing, ...clicked })
    return labels(opened.items)
  },
  choose(label) {
    // The opened menu goes before the menu bar when both have the label. Afterwards it counts as
    // closed, even if nothing was found.
    const item = find(opened.items, label) ?? find(bar.items, label)
    opened = NO_ITEMS
    if (!item) return false
    // Of what Electron does by itself, tests only need this.
    if (item.role === 'quit') app.quit()
    else if (!item.role) (item.click as () => void)()
    return true
  },
})

// The popover, the small window under the menu-bar icon. It behaves like a menu: a press anywhere else hides it.

import { type DesktopWindow, desktop, type Rectangle } from '../../platform/desktop.ts'
import { startPopoverClickAwayMonitor, stopPopoverClickAwayMonitor } from './click-away.ts'
import { logPanel, openPageWindow, openPanel, SURFACE_BG } from './page-window.ts'
import { POPOVER, popoverHeight, popoverPlace } from './window-places.ts'
import { workAreaAt } from './work-area.ts'

let popover: DesktopWindow | null = null
let trayBounds: Rectangle | null = null
let clickCatchers: DesktopWindow[] = []

export function togglePopover(bounds?: Rectangle): void {
  if (isPopoverVisible()) hidePopover()
  else showPopover(bounds ?? null)
}

export function hidePopover(): void {
  stopWatchingClicks()
  popover?.hide()
}

export function isPopoverVisible(): boolean {
  return popover?.isVisible() ?? false
}

/** Gives the popover the height that its page needs, within limits. */
export function setPopoverHeight(asked: number): void {
  if (!popover || !Number.isFinite(asked)) return
  const height = popoverHeight(asked)
  if (height !== popover.bounds().height) popover.setBounds({ height })
}

export function isClickCatcher(window: DesktopWindow | null): boolean {
  return window !== null && clickCatchers.includes(window)
}

/** Stops watching for clicks outside the popover. To be called when it hides. */
export function stopWatchingClicks(): void {
  trayBounds = null
  stopPopoverClickAwayMonitor()
  const catchers = clickCatchers
  clickCatchers = []
  for (const catcher of catchers) if (!catcher.isDestroyed()) catcher.close()
}

function showPopover(bounds: Rectangle | null): void {
  const window = ensurePopover()
  trayBounds = bounds
  window.setBounds(popoverPlace(workAreaAt(bounds), bounds))
  window.show()
  window.focus()
  const isWatching = startPopoverClickAwayMonitor({
    getPopoverBounds: () => (isPopoverVisible() ? window.bounds() : null),
    getTrayBounds: () => trayBounds,
    onClickAway: hidePopover,
    onMonitorLost: () => {
      if (isPopoverVisible()) showClickCatchers()
    },
  })
  if (!isWatching) showClickCatchers()
  window.moveToTop()
}

function ensurePopover(): DesktopWindow {
  if (popover) return popover
  const window = openPageWindow(SURFACE_BG, {
    route: 'popover',
    ...POPOVER,
    panel: true,
    frame: false,
    resizable: false,
    fullscreenable: false,
    level: 'pop-up-menu',
  })
  logPanel('popover')
  window.on('hide', stopWatchingClicks)
  window.on('closed', () => {
    stopWatchingClicks()
    popover = null
  })
  popover = window
  return window
}

/** Covers every display with a transparent window, which notices a press when no program watches the mouse. */
function showClickCatchers(): void {
  for (const catcher of clickCatchers) catcher.close()
  clickCatchers = desktop.screen.all().map((display) => {
    const catcher = openPanel({
      route: '',
      ...display.workArea,
      catcherPage: CATCHER_PAGE,
      shadow: false,
      movable: false,
      level: 'floating',
    })
    // Without this, macOS may let a press through where a window is transparent.
    catcher.setClickThrough(false)
    catcher.on('focus', hidePopover)
    catcher.on('closed', () => {
      clickCatchers = clickCatchers.filter((other) => other !== catcher)
    })
    catcher.showInactive()
    return catcher
  })
}

const CATCHER_PAGE = `<!doctype html><html><head><meta charset="utf-8"><style>html,body{margin:0;width:100%;height:100%;background:transparent}</style></head><body><script>
const hide = () => ombrel.win.hidePopover()
addEventListener('pointerdown', hide, true)
addEventListener('contextmenu', (event) => { event.preventDefault(); hide() }, true)
</script></body></html>`

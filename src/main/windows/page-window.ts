import { type DesktopWindow, desktop, type Rectangle, type WindowOptions } from '../../platform/desktop.ts'
import { openExternalSafe } from '../foundation/network/links.ts'
import { getPageStorage } from '../foundation/settings.ts'

interface Background {
  dark: string
  light: string
}

/** The main window's background, which is its first paint. */
export const CANVAS_BG: Background = { dark: '#181613', light: '#EDEAE3' }
export const SURFACE_BG: Background = { dark: '#211E1A', light: '#FCFBF9' }

function inCurrentAppearance(background: Background): string {
  return desktop.screen.isDark() ? background.dark : background.light
}

/** Opens once more what the user was looking at, in the place of a window that is about to go. */
type ComeBack = (bounds: Rectangle) => void

/** A window whose background follows the system's appearance and whose links open in the browser. */
export function openPageWindow(
  background: Background,
  options: WindowOptions,
  comeBack?: ComeBack,
): DesktopWindow {
  const window = createWindow({ ...options, background: inCurrentAppearance(background) })
  const unfollow = desktop.on('appearance-changed', () =>
    window.setBackground(inCurrentAppearance(background)),
  )
  window.on('closed', unfollow)
  window.on('open-link', openExternalSafe)
  endWithPage(window, options.route, comeBack)
  return window
}

/** All accounts share the pages' storage, and a page reads there before the core could tell it whose turn it is. */
function createWindow(options: WindowOptions): DesktopWindow {
  const account = getPageStorage()
  return desktop.windows.create({ ...options, ...(account && { query: `account=${account}` }) })
}

/** A transparent panel that draws its own shape. It has no links to follow. */
export function openPanel(options: WindowOptions, comeBack?: ComeBack): DesktopWindow {
  const window = createWindow({
    panel: true,
    frame: false,
    transparent: true,
    resizable: false,
    fullscreenable: false,
    background: '#00000000',
    ...options,
  })
  logPanel(options.route || 'popover catcher')
  endWithPage(window, options.route, comeBack)
  return window
}

/** A page that goes again this soon would go for ever. */
const GONE_AGAIN_MS = 10_000
const goneAt = new Map<string, number>()

/** A page whose process has ended stays blank for good. Its window goes too, so that the next one gets a new page. */
function endWithPage(window: DesktopWindow, route: string, comeBack: ComeBack = () => {}): void {
  window.on('gone', (reason) => {
    console.error(`[windows] the page of "${route || 'main'}" is gone:`, reason)
    const isFirst = Date.now() - (goneAt.get(route) ?? 0) > GONE_AGAIN_MS
    goneAt.set(route, Date.now())
    // Before the old one goes: Ombrel may quit with its last window.
    if (isFirst && window.isVisible()) comeBack(window.bounds())
    window.destroy()
  })
}

/** Panels once made the dock icon disappear; the line tells an error report whether it is still there. */
export function logPanel(label: string): void {
  if (process.platform !== 'darwin') return
  const visible = desktop.application.isDockIconVisible()
  const dock = visible === null ? '?' : visible ? 'visible' : 'hidden'
  console.log(`[windows] ${label} window created (panel) · dock ${dock}`)
}

/** Runs the action now, or once the window's page can hear a push: showing the window then shows no blank. */
export function whenLoaded(window: DesktopWindow, action: () => void): void {
  if (!window.isLoading()) {
    action()
    return
  }
  const forget = window.on('load-end', () => {
    forget()
    if (!window.isDestroyed()) action()
  })
}

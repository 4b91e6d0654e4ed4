import { BrowserWindow, type BrowserWindowConstructorOptions } from 'electron'
import type { DesktopWindow, WindowEvents, WindowOptions } from '../desktop.ts'
import { createEventTable, type EventTable } from '../event-table.ts'
import { openTextMenu } from './menus.ts'
import { BRIDGE_SCRIPT, CATCHER_SCRIPT, pageAddress } from './pages.ts'

const windows = new WeakMap<BrowserWindow, DesktopWindow>()

export function windowOf(native: BrowserWindow | null): DesktopWindow | null {
  return (native && windows.get(native)) ?? null
}

export function openWindow(options: WindowOptions): DesktopWindow {
  const native = new BrowserWindow(given(nativeOptions(options)))
  if (options.level && options.level !== 'normal') native.setAlwaysOnTop(true, options.level)
  if (options.panel) {
    // By default, Electron would change the process type here, which makes the dock icon blink or vanish.
    native.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true })
  }
  native.webContents.on('context-menu', (_event, clicked) => openTextMenu(native, clicked))
  const window = wrap(native)
  windows.set(native, window)
  const address = options.catcherPage
    ? `data:text/html;charset=utf-8,${encodeURIComponent(options.catcherPage)}`
    : pageAddress(options)
  native.loadURL(address).catch((error) => console.error('[windows] a page could not be loaded:', error))
  return window
}

function nativeOptions(options: WindowOptions): BrowserWindowConstructorOptions {
  const buttonsInPage = options.windowButtons && process.platform === 'darwin'
  return {
    title: options.title,
    width: options.width,
    height: options.height,
    x: options.x,
    y: options.y,
    minWidth: options.minWidth,
    minHeight: options.minHeight,
    show: options.show ?? false,
    type: options.panel ? 'panel' : undefined,
    skipTaskbar: options.panel,
    frame: options.panel ? false : options.frame,
    titleBarStyle: buttonsInPage ? 'hidden' : undefined,
    trafficLightPosition: buttonsInPage ? options.windowButtons : undefined,
    transparent: options.transparent,
    hasShadow: options.shadow,
    resizable: options.resizable,
    movable: options.movable,
    minimizable: options.minimizable,
    maximizable: options.maximizable,
    fullscreenable: options.fullscreenable,
    focusable: options.focusable,
    acceptFirstMouse: options.acceptFirstMouse,
    backgroundColor: options.background,
    // Otherwise the page of a hidden window believes that it is visible. The price is that "ready-to-show" is never emitted.
    paintWhenInitiallyHidden: false,
    webPreferences: {
      preload: options.catcherPage ? CATCHER_SCRIPT : BRIDGE_SCRIPT,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
    },
  }
}

/** Removes undefined options, since Electron takes them for false and not for absent. */
function given<Options extends object>(options: Options): Options {
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined)) as Options
}

function wrap(native: BrowserWindow): DesktopWindow {
  const events = relayEvents(native)
  return {
    id: native.id,
    title: () => native.getTitle(),
    isDestroyed: () => native.isDestroyed(),
    isVisible: () => native.isVisible(),
    isFocused: () => native.isFocused(),
    fillsScreen: () => native.isFullScreen(),
    bounds: () => native.getBounds(),
    setBounds: (bounds) => native.setBounds(bounds),
    setBackground: (color) => native.setBackgroundColor(color),
    show() {
      bringBack(native)
      native.show()
    },
    showInactive() {
      bringBack(native)
      native.showInactive()
    },
    hide: () => native.hide(),
    focus: () => native.focus(),
    moveToTop: () => native.moveTop(),
    close: () => native.close(),
    destroy: () => native.destroy(),
    isLoading: () => native.webContents.isLoading(),
    setClickThrough: (through) => native.setIgnoreMouseEvents(through, { forward: true }),
    send(channel, ...payload) {
      if (!native.isDestroyed()) native.webContents.send(channel, ...payload)
    },
    on: events.on,
    forgetCloseListeners: () => events.forget('close', 'closed'),
  }
}

/** Restores a minimised window. Electron's documentation doesn't say whether showing it is enough. */
function bringBack(native: BrowserWindow): void {
  if (native.isMinimized()) native.restore()
}

function relayEvents(native: BrowserWindow): EventTable<WindowEvents> {
  const events = createEventTable<WindowEvents>()
  native.on('close', (event) => events.emit('close', { prevent: () => event.preventDefault() }))
  native.on('closed', () => events.emit('closed'))
  native.on('show', () => events.emit('show'))
  native.on('hide', () => events.emit('hide'))
  native.on('focus', () => events.emit('focus'))
  native.on('blur', () => events.emit('blur'))

  const page = native.webContents
  // This isn't "did-start-loading", which is also emitted for navigations that the core refuses. Then the old page stays, and
  // has not lost its listeners.
  page.on('did-navigate', () => events.emit('load-start'))
  // This event matches isLoading(): if that was true, the event will follow.
  page.on('did-stop-loading', () => events.emit('load-end'))
  page.on('console-message', ({ level, message }) => {
    if (level === 'error') events.emit('console-error', message)
  })
  page.on('render-process-gone', (_event, { reason }) => events.emit('gone', reason))
  page.setWindowOpenHandler(({ url }) => {
    events.emit('open-link', url)
    return { action: 'deny' }
  })
  return events
}

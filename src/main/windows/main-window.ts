import { type DesktopWindow, desktop } from '../../platform/desktop.ts'
import type { EventName, PushedEvents } from '../../shared/contract/events.ts'
import { CANVAS_BG, openPageWindow } from './page-window.ts'
import { isQuitting } from './quitting.ts'

const DOCK_SWEEP_MS = 60_000
const CONSOLE_CHARS = 600

let mainWindow: DesktopWindow | null = null
/** The page has said that its listeners are in place. */
let isPageReady = false
let isChatShown = false
/** The events that the core has sent while the page was loading, in their order. */
let heldEvents: { event: EventName; payload: unknown[] }[] = []
let dockSweep: NodeJS.Timeout | null = null

export function createMainWindow(): DesktopWindow {
  isPageReady = false
  isChatShown = false
  startDockSweep()
  const options = {
    route: '',
    title: 'Ombrel',
    width: 1180,
    height: 875,
    minWidth: 920,
    minHeight: 600,
    show: true,
    windowButtons: { x: 16, y: 18 },
  }
  const window = openPageWindow(CANVAS_BG, options, (bounds) => {
    if (!isQuitting()) createMainWindow().setBounds(bounds)
  })
  window.on('closed', () => {
    if (mainWindow === window) mainWindow = null
  })
  window.on('load-start', () => {
    isPageReady = false
    isChatShown = false
  })
  window.on('console-error', (message) => console.error(`[renderer] ${message.slice(0, CONSOLE_CHARS)}`))
  mainWindow = window
  return window
}

export function getMainWindow(): DesktopWindow | null {
  return mainWindow
}

export function setChatShown(isShown: boolean): void {
  isChatShown = isShown
}

/** Whether the user has the chat before them, where they see new messages by themselves. */
export function isUserInChat(): boolean {
  return isChatShown && mainWindow?.isFocused() === true
}

export function focusMainWindow(): void {
  if (mainWindow && !mainWindow.isDestroyed()) {
    mainWindow.show()
    mainWindow.focus()
  } else {
    createMainWindow()
  }
  desktop.application.showDockIcon()
}

/** Brings the main window forward and pushes an event that its page acts on. */
export function sendToMainWindow<E extends EventName>(event: E, ...payload: PushedEvents[E]): void {
  focusMainWindow()
  sendToMainWindowQuiet(event, ...payload)
}

/**
 * Sends an event to the main window without bringing it forward. Without a main window the event is dropped; while its
 * page is loading, the event waits.
 */
export function sendToMainWindowQuiet<E extends EventName>(event: E, ...payload: PushedEvents[E]): void {
  if (!mainWindow || mainWindow.isDestroyed()) return
  if (isPageReady) mainWindow.send(event, ...payload)
  else heldEvents.push({ event, payload })
}

/** To be called when the page of a window reports that it is listening. Only the main window matters here. */
export function mainPageReady(window: DesktopWindow | null): void {
  if (!mainWindow || window !== mainWindow) return
  isPageReady = true
  const held = heldEvents
  heldEvents = []
  for (const { event, payload } of held) mainWindow.send(event, ...payload)
}

/**
 * Checks regularly that the dock icon is still there. Floating panels can make it disappear, and the user would then
 * have no way back to the main window.
 */
function startDockSweep(): void {
  if (process.platform !== 'darwin' || dockSweep) return
  dockSweep = setInterval(() => {
    if (desktop.application.isDockIconVisible() !== false) return
    console.log('[windows] Dock icon was gone — restored')
    desktop.application.showDockIcon()
  }, DOCK_SWEEP_MS)
  dockSweep.unref()
}

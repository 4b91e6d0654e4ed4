// The state of all windows of the stand-in for Electron: which are shown, which has the focus, and how they close.

import type { EventEmitter } from 'node:events'
import type { BrowserWindowConstructorOptions, Rectangle } from 'electron'
import { app, closesWith, lastWindowClosed, stopQuitting } from './application.ts'
import { hear, mac } from './connection.ts'
import { createEvent } from './events.ts'
import type { Page } from './pages.ts'

export interface Surface<Window extends EventEmitter = EventEmitter> {
  readonly id: number
  readonly window: Window
  readonly page: Page
  readonly options: BrowserWindowConstructorOptions
  bounds: Rectangle
  isShown: boolean
  isMinimised: boolean
  fillsScreen: boolean
  isOnTop: boolean
  /** A question is attached to the window, which can't close as long as it is open. */
  hasQuestion: boolean
}

/** The open windows by their ids. */
const surfaces = new Map<number, Surface>()
/**
 * At most one window has the focus; null means that none has it.
 */
let focused: Surface | null = null

export const openSurfaces = () => [...surfaces.values()]
export const isOpen = ({ id }: Surface) => surfaces.has(id)
export const isFocused = (surface: Surface) => surface === focused
export const isSeen = ({ isShown, isMinimised }: Surface) => isShown && !isMinimised

export function open(surface: Surface): void {
  // The window is entered before the event, so that listeners already find it among the open ones.
  // The focus waits until the code that is running now has finished.
  surfaces.set(surface.id, surface)
  app.emit('web-contents-created', createEvent(), surface.page)
  if (surface.isShown) setImmediate(takeFocus, surface)
}

/** Changes the state of a window. As on macOS, the event follows a moment later. */
export function change(surface: Surface, to: Partial<Surface>, event: string): void {
  const wasSeen = isSeen(surface)
  Object.assign(surface, to)
  // The Mac is told only if the visibility really changes: minimising a shown window sends false,
  // but minimising a hidden one sends nothing.
  if (isSeen(surface) !== wasSeen) void mac('show', surface.id, isSeen(surface))
  setImmediate(() => {
    // The window may have been closed since the change, and then gets no more events.
    if (isOpen(surface)) surface.window.emit(event)
  })
  if (!isSeen(surface) && isFocused(surface)) loseFocus()
}

export function takeFocus(surface: Surface): void {
  const canTakeIt = isOpen(surface) && isSeen(surface) && surface.options.focusable !== false
  if (!canTakeIt || isFocused(surface)) return
  // The old window hears "blur" before the new one hears "focus".
  loseFocus()
  focused = surface
  surface.window.emit('focus')
  app.emit('browser-window-focus', createEvent(), surface.window)
}

function loseFocus(): void {
  const before = focused
  // Cleared before the event, so that a listener of "blur" no longer sees the window as focused.
  focused = null
  if (before && isOpen(before)) before.window.emit('blur')
}

export function tryToClose(surface: Surface): void {
  if (surface.hasQuestion) return
  const attempt = createEvent()
  surface.window.emit('close', attempt)
  // A listener that prevents the closing also stops a quit that is under way. Otherwise the window
  // ends a moment later, after the listeners have returned.
  if (attempt.defaultPrevented) stopQuitting()
  else setImmediate(end, surface)
}

export function end(surface: Surface): void {
  // Two attempts to close can both schedule an end. The second finds nothing to delete and stops,
  // so "closed" is emitted once. The deletion also has to precede the count below.
  if (!surfaces.delete(surface.id)) return
  if (isFocused(surface)) focused = null
  void mac('closePage', surface.id)
  surface.page.end()
  surface.window.emit('closed')
  if (surfaces.size === 0) lastWindowClosed()
}

closesWith({
  // Both loops run over a copy of the list, so windows can be removed meanwhile. `closeAll` lets
  // listeners object, while `destroyAll` emits no "close" and ignores open questions.
  left: () => surfaces.size,
  closeAll: () => openSurfaces().forEach(tryToClose),
  destroyAll: () => openSurfaces().forEach(end),
})

hear({
  handleWindow(id, action) {
    const surface = surfaces.get(id)!
    if (action === 'close') tryToClose(surface)
    if (action === 'focus') takeFocus(surface)
    if (action === 'minimise') change(surface, { isMinimised: true }, 'minimize')
    if (action === 'fill screen') change(surface, { fillsScreen: true }, 'enter-full-screen')
  },
})

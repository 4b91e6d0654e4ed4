// The stand-in for Electron's `BrowserWindow`.

import { EventEmitter } from 'node:events'
import type {
  BrowserWindowConstructorOptions,
  IgnoreMouseEventsOptions,
  Rectangle,
  VisibleOnAllWorkspacesOptions,
} from 'electron'
import { mustBeReady } from './application.ts'
import { mac } from './connection.ts'
import { Page } from './pages.ts'
import { check, complete, isBoolean, isInteger, isText } from './strict.ts'
import {
  change,
  end,
  isFocused,
  isOpen,
  isSeen,
  open,
  openSurfaces,
  type Surface,
  takeFocus,
  tryToClose,
} from './surfaces.ts'

/**
 * Looks at the values and not at the names, so it serves a whole rectangle, a partial one and a
 * position with just x and y. An empty object passes.
 */
const isBounds = (bounds: unknown) => Object.values(bounds as Partial<Rectangle>).every(isInteger)

/** The options that the application uses, each with its check. Undefined is refused, since Electron takes it for false or 0. */
const OPTIONS: { [Name in keyof BrowserWindowConstructorOptions]: (value: unknown) => boolean } = {
  title: isText,
  width: isInteger,
  height: isInteger,
  x: isInteger,
  y: isInteger,
  minWidth: isInteger,
  minHeight: isInteger,
  show: isBoolean,
  paintWhenInitiallyHidden: isBoolean,
  type: (type) => type === 'panel',
  skipTaskbar: isBoolean,
  frame: isBoolean,
  titleBarStyle: (style) => style === 'default' || style === 'hidden',
  trafficLightPosition: isBounds,
  transparent: isBoolean,
  hasShadow: isBoolean,
  resizable: isBoolean,
  movable: isBoolean,
  minimizable: isBoolean,
  maximizable: isBoolean,
  fullscreenable: isBoolean,
  focusable: isBoolean,
  acceptFirstMouse: isBoolean,
  backgroundColor: isText,
  webPreferences: (preferences) => typeof preferences === 'object',
}

/**
 * Only membership counts here: the order of the list has no effect, and a level is checked but not
 * stored.
 */
const LEVELS = [
  'normal',
  'floating',
  'torn-off-menu',
  'modal-panel',
  'main-menu',
  'status',
  'pop-up-menu',
  'screen-saver',
]

/**
 * The key is the window that `complete` returned in the constructor, not the bare object. A method
 * finds its state only if it is called on that returned window.
 */
const surfaces = new WeakMap<BrowserWindow, Surface>()
let lastId = 0

/** The state of a window. Reports a fault if the window was closed, since Electron then refuses almost every call. */
function alive(window: BrowserWindow): Surface {
  const surface = surfaces.get(window)!
  check(isOpen(surface), 'Object has been destroyed')
  return surface
}

/**
 * Each window is a thin front for a `Surface`, which holds its state. Methods fetch it through
 * `alive`, so calling them on a closed window is reported as a fault, and changes of visibility or
 * focus are left to the functions of surfaces.ts.
 */
export class BrowserWindow extends EventEmitter {
  readonly id = ++lastId

  static getAllWindows(): BrowserWindow[] {
    return openSurfaces().map(({ window }) => window as BrowserWindow)
  }

  static fromId(id: number): BrowserWindow | null {
    check(isInteger(id), `BrowserWindow.fromId: ${id}`)
    return BrowserWindow.getAllWindows().find((window) => window.id === id) ?? null
  }

  static fromWebContents(page: Page): BrowserWindow | null {
    return BrowserWindow.getAllWindows().find((window) => window.webContents === page) ?? null
  }

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super()
    mustBeReady('BrowserWindow')
    for (const [name, value] of Object.entries(options)) {
      // The name is looked up and checked first, because the next check calls the function that
      // was found.
      const isRight = OPTIONS[name as keyof typeof OPTIONS]
      check(isRight, `The stand-in for Electron doesn't know the window option ${name}`)
      check(isRight(value), `The window option ${name} can't be ${value}`)
    }
    // `in` binds tighter than `===`, so this compares two booleans: { x: 10 } gives true and false
    // and is refused, while both or neither pass.
    check('x' in options === 'y' in options, 'The window option x needs y, and y needs x')

    const { x = 100, y = 100, width = 800, height = 600, show = true } = options
    const window = complete<BrowserWindow>('BrowserWindow', this)
    const surface: Surface = {
      id: this.id,
      window,
      page: new Page(this.id),
      options,
      bounds: { x, y, width, height },
      isShown: show,
      isMinimised: false,
      fillsScreen: false,
      isOnTop: false,
      hasQuestion: false,
    }
    // Registered before `open`, so that the methods of the window already find their state if
    // opening leads to a call of them.
    surfaces.set(window, surface)
    open(surface)
    // biome-ignore lint/correctness/noConstructorReturn: whoever holds the window is watched
    return window
  }

  get webContents(): Page {
    return alive(this).page
  }

  async loadURL(url: string): Promise<void> {
    const surface = alive(this)
    // Read before the wait: a resize or hide during loading doesn't change what is sent or whether
    // `ready-to-show` follows.
    const { page, options, bounds, isShown } = surface
    // A hidden window counts as seen unless `paintWhenInitiallyHidden` is exactly false. With
    // show: false and that option left out, `ready-to-show` is still emitted; with both false it
    // isn't.
    const believesSeen = isShown || options.paintWhenInitiallyHidden !== false
    page.startLoading()
    await mac('openPage', this.id, {
      url,
      route: url.startsWith('data:') ? 'data:' : new URL(url).hash.slice(1),
      preload: options.webPreferences?.preload ?? '',
      isSeen: isShown,
      believesSeen,
      width: bounds.width,
      height: bounds.height,
    })
    // The window may have been closed during the wait. `isOpen` then skips the event quietly,
    // where `alive` would report a fault.
    if (isOpen(surface) && believesSeen) this.emit('ready-to-show')
  }

  getTitle(): string {
    return alive(this).options.title ?? 'Electron'
  }
  isDestroyed(): boolean {
    // Doesn't go through `alive`, which would report a fault in just the case that this method has
    // to answer with true.
    return !isOpen(surfaces.get(this)!)
  }
  isVisible(): boolean {
    return isSeen(alive(this))
  }
  isFocused(): boolean {
    return isFocused(alive(this))
  }
  isMinimized(): boolean {
    return alive(this).isMinimised
  }
  isFullScreen(): boolean {
    return alive(this).fillsScreen
  }
  isAlwaysOnTop(): boolean {
    return alive(this).isOnTop
  }
  getBounds(): Rectangle {
    // A copy, so that callers who change the rectangle don't move the window's own bounds.
    return { ...alive(this).bounds }
  }

  setBounds(bounds: Partial<Rectangle>): void {
    const surface = alive(this)
    check(isBounds(bounds), `setBounds: conversion failure from ${JSON.stringify(bounds)}`)
    // Sides that aren't given keep their value: 800 × 600 with { width: 500 } becomes 500 × 600.
    // The other end is told only the size, not the position, and nobody waits for its answer.
    surface.bounds = { ...surface.bounds, ...bounds }
    void mac('resize', this.id, surface.bounds.width, surface.bounds.height)
  }
  setBackgroundColor(color: string): void {
    // `alive` returns an object, which is truthy, so inside this condition it only adds the fault
    // for a closed window. The colour is checked and not kept.
    check(alive(this) && isText(color), `setBackgroundColor: ${color}`)
  }
  setAlwaysOnTop(isOnTop: boolean, level = 'floating'): void {
    alive(this).isOnTop = isOnTop
    check(isBoolean(isOnTop) && LEVELS.includes(level), `setAlwaysOnTop: ${isOnTop}, ${level}`)
  }
  setVisibleOnAllWorkspaces(isVisible: boolean, options: VisibleOnAllWorkspacesOptions = {}): void {
    // The flag and the values of the options go through one check, so a single value that isn't a
    // boolean fails the call.
    const values = [isVisible, ...Object.values(options)]
    check(alive(this) && values.every(isBoolean), `setVisibleOnAllWorkspaces: ${values}`)
  }
  setIgnoreMouseEvents(ignores: boolean, options: IgnoreMouseEventsOptions = {}): void {
    const values = [ignores, ...Object.values(options)]
    check(alive(this) && values.every(isBoolean), `setIgnoreMouseEvents: ${values}`)
  }
  moveTop(): void {
    alive(this)
  }

  // Electron's documentation doesn't say that this restores a minimised window, so it isn't done here.
  show(): void {
    this.showInactive()
    this.focus()
  }
  showInactive(): void {
    const surface = alive(this)
    // A window that is already shown is left alone, so a second `show()` only asks for the focus
    // again.
    if (!surface.isShown) change(surface, { isShown: true }, 'show')
  }
  focus(): void {
    // `alive` runs at once, so a closed window is reported to the caller, but the focus moves only
    // after the current code has finished. Code right after `focus()` can't count on `isFocused()`
    // yet.
    setImmediate(takeFocus, alive(this))
  }
  restore(): void {
    change(alive(this), { isMinimised: false }, 'restore')
  }
  hide(): void {
    const surface = alive(this)
    if (surface.isShown) change(surface, { isShown: false }, 'hide')
  }

  close(): void {
    tryToClose(alive(this))
  }
  destroy(): void {
    end(alive(this))
  }
}

/** Keeps a window open until its question is answered. */
export async function whileAsking<Answer>(window: BrowserWindow, answer: Promise<Answer>): Promise<Answer> {
  const surface = alive(window)
  surface.hasQuestion = true
  // `finally` clears the mark whether the answer arrives or fails, and passes the result or the
  // error on to the caller.
  return answer.finally(() => {
    surface.hasQuestion = false
  })
}

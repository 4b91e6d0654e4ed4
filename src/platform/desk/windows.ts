// The state of the desk's windows: their places, their order and which has the focus. They exist in this process, whether or
// not a browser draws them.

import type {
  DesktopWindow,
  Display,
  Rectangle,
  WindowEvents,
  WindowLevel,
  WindowOptions,
} from '../desktop.ts'
import { createEventTable } from '../event-table.ts'
import { fitInto, freePlace, nearestDisplay } from './geometry.ts'

type Receive = (channel: string, payload: unknown[]) => void

export interface DeskWindow extends DesktopWindow {
  /** The options with which the core created the window. */
  readonly options: Readonly<WindowOptions>
  background(): string
  takesClicks(): boolean
  isMinimised(): boolean
  isZoomed(): boolean
  /** Whether neither the core nor the user has given the window a place. */
  isUnplaced(): boolean
  minimise(): void
  /** Makes the window fill the work area, or gives it back its earlier size. */
  zoom(): void
  emit<E extends keyof WindowEvents>(event: E, ...args: Parameters<WindowEvents[E]>): void
  /** Call this when the window's page begins to load, for the first time or again. `receive` gets the events for the page. */
  loadPage(receive: Receive): LoadingPage
}

interface LoadingPage {
  /** False if the page was loaded again or its window is gone. */
  isCurrent(): boolean
  finished(): void
  /** Call this when no browser draws the window any more. */
  leave(): void
}

export interface WindowStack {
  create(options: WindowOptions): DeskWindow
  /** The windows from back to front. */
  all(): DeskWindow[]
  /** Call this when the user has moved the focus to something that isn't a window. */
  loseFocus(): void
  /** Call this when the displays have changed. Windows that can't be seen any more are moved back. */
  rearrange(): void
}

interface StackOwner {
  displays(): Display[]
  changed(): void
  windowFocused(window: DeskWindow): void
  allClosed(): void
}

const LEVELS: WindowLevel[] = ['normal', 'floating', 'pop-up-menu', 'screen-saver']
/** A display with less room than this beside a panel, such as a phone's, is too narrow for the panel's own place. */
const ROOM_BESIDE_PANEL = 40

export function createWindowStack(owner: StackOwner): WindowStack {
  let stack: DeskWindow[] = []
  let focused: DeskWindow | null = null
  let lastId = 0
  /**
   * Where the windows that the core has placed first appeared. Others make room for these places, even if a window is moved
   * later.
   */
  const places = new WeakMap<DeskWindow, Rectangle>()

  const levelOf = (window: DeskWindow) => LEVELS.indexOf(window.options.level ?? 'normal')

  function raise(window: DeskWindow): void {
    const others = stack.filter((other) => other !== window)
    const above = others.findIndex((other) => levelOf(other) > levelOf(window))
    stack = others.toSpliced(above === -1 ? others.length : above, 0, window)
    owner.changed()
  }

  function giveFocusTo(window: DeskWindow | null): void {
    if (focused === window) return
    const before = focused
    focused = window
    owner.changed()
    if (before && !before.isDestroyed()) before.emit('blur')
    // A listener of "blur" may have moved the focus to another window.
    if (!window || focused !== window) return
    window.emit('focus')
    owner.windowFocused(window)
  }

  function passFocusOn(): void {
    const next = stack.findLast(
      (window) => window.isVisible() && !window.options.panel && window.options.focusable !== false,
    )
    giveFocusTo(next ?? null)
  }

  function workAreaAround(bounds: Rectangle): Rectangle {
    return nearestDisplay(owner.displays(), bounds).workArea
  }

  function unplaced(size: Rectangle): Rectangle {
    const taken = stack.flatMap((window) => (window.isVisible() && places.get(window)) || [])
    return freePlace(owner.displays()[0]!.workArea, size, taken)
  }

  function create(options: WindowOptions): DeskWindow {
    const { panel = false, focusable = true, minWidth = 0, minHeight = 0 } = options
    const events = createEventTable<WindowEvents>()
    const id = ++lastId

    let placed = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height }
    /** The window has no place of its own, so it is centred. */
    let isCentred = options.x === undefined && options.y === undefined
    let background = options.background ?? ''
    let isVisible = false
    let isMinimised = false
    let isZoomed = false
    let isDestroyed = false
    let isLoading = true
    let clicksPassThrough = false
    let receive: Receive | null = null

    function bounds(): Rectangle {
      const workArea = isCentred ? owner.displays()[0]!.workArea : workAreaAround(placed)
      if (isZoomed) return { ...workArea }
      const wanted = isCentred ? unplaced(placed) : { ...placed }
      const fitting = fitInto(workArea, wanted)
      // A panel always keeps its height, and also its place and width unless the display is too narrow.
      if (panel) {
        const isCramped = wanted.width + ROOM_BESIDE_PANEL > workArea.width
        return isCramped ? { ...wanted, x: fitting.x, width: fitting.width } : wanted
      }
      // A window that is larger than the display fills it.
      const isTooLarge = fitting.width < wanted.width || fitting.height < wanted.height
      return isTooLarge ? fitting : wanted
    }

    function appear(): void {
      isMinimised = false
      raise(window)
      if (isVisible) return
      isVisible = true
      if (!panel && !isCentred) places.set(window, bounds())
      events.emit('show')
    }

    const window: DeskWindow = {
      id,
      options,
      title: () => options.title ?? '',
      background: () => background,
      isDestroyed: () => isDestroyed,
      isVisible: () => isVisible && !isMinimised,
      isFocused: () => focused === window,
      fillsScreen: () => false,
      isMinimised: () => isMinimised,
      isZoomed: () => isZoomed,
      isUnplaced: () => isCentred && !isZoomed,
      isLoading: () => isLoading,
      takesClicks: () => !clicksPassThrough,
      bounds,

      setBounds(wanted) {
        if (isDestroyed) return
        const { x, y } = bounds()
        const next = { ...placed, x, y, ...wanted }
        isZoomed = isCentred = false
        placed = {
          x: Math.round(next.x),
          y: Math.round(next.y),
          width: Math.max(minWidth, Math.round(next.width)),
          height: Math.max(minHeight, Math.round(next.height)),
        }
        owner.changed()
      },
      setBackground(color) {
        background = color
        owner.changed()
      },
      show() {
        if (isDestroyed) return
        appear()
        if (isVisible && focusable) giveFocusTo(window)
      },
      showInactive() {
        if (!isDestroyed) appear()
      },
      hide() {
        if (isDestroyed || !isVisible) return
        isVisible = false
        owner.changed()
        events.emit('hide')
        if (focused === window) passFocusOn()
      },
      focus() {
        if (isVisible && focusable) window.show()
      },
      moveToTop() {
        if (!isDestroyed) raise(window)
      },
      minimise() {
        if (!isVisible) return
        isMinimised = true
        owner.changed()
        if (focused === window) passFocusOn()
      },
      zoom() {
        isZoomed = !isZoomed
        owner.changed()
      },

      close() {
        if (isDestroyed) return
        let isKept = false
        events.emit('close', {
          prevent: () => {
            isKept = true
          },
        })
        if (!isKept) window.destroy()
      },
      destroy() {
        if (isDestroyed) return
        isDestroyed = true
        isVisible = false
        receive = null
        stack = stack.filter((other) => other !== window)
        owner.changed()
        events.emit('closed')
        if (focused === window) passFocusOn()
        if (stack.length === 0) owner.allClosed()
      },

      setClickThrough(through) {
        clicksPassThrough = through
        owner.changed()
      },
      send(channel, ...payload) {
        receive?.(channel, payload)
      },
      on: events.on,
      emit: events.emit,
      forgetCloseListeners: () => events.forget('close', 'closed'),

      loadPage(newReceive) {
        const isCurrent = () => receive === newReceive
        receive = newReceive
        isLoading = true
        events.emit('load-start')
        return {
          isCurrent,
          finished() {
            if (!isCurrent()) return
            isLoading = false
            events.emit('load-end')
          },
          leave() {
            if (!isCurrent()) return
            receive = null
            isLoading = true
          },
        }
      },
    }

    raise(window)
    if (options.show) window.show()
    return window
  }

  return {
    create,
    all: () => [...stack],
    loseFocus: () => giveFocusTo(null),
    rearrange() {
      for (const window of stack) {
        const before = window.bounds()
        const { x, y } = fitInto(workAreaAround(before), before)
        if (x !== before.x || y !== before.y) window.setBounds({ x, y })
        if (places.has(window)) places.set(window, window.bounds())
      }
      owner.changed()
    },
  }
}

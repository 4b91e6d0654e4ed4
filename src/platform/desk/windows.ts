// The desk's windows: where they are, which lies above which, and which has the focus. They live in this process
// with or without a browser that draws them.

import type {
  DesktopWindow,
  Display,
  Rectangle,
  WindowEvents,
  WindowLevel,
  WindowOptions,
} from '../desktop.ts'
import { createEventTable } from '../event-table.ts'
import { centredIn, fitInto, nearestDisplay, roomBeside } from './geometry.ts'

type Receive = (channel: string, payload: unknown[]) => void

export interface DeskWindow extends DesktopWindow {
  /** What the core asked for when it created the window. */
  readonly options: Readonly<WindowOptions>
  background(): string
  takesClicks(): boolean
  isMinimised(): boolean
  isZoomed(): boolean
  minimise(): void
  /** Fills the work area, or goes back to the size before. */
  zoom(): void
  emit<E extends keyof WindowEvents>(event: E, ...args: Parameters<WindowEvents[E]>): void
  /** The window's page begins to load, for the first time or again; pushed events go to `receive` from now on. */
  loadPage(receive: Receive): LoadingPage
}

interface LoadingPage {
  /** False once the page was loaded again or its window is gone. */
  isCurrent(): boolean
  finished(): void
  /** Nobody draws the window any more. */
  leave(): void
}

export interface WindowStack {
  create(options: WindowOptions): DeskWindow
  /** From back to front. */
  all(): DeskWindow[]
  /** The person turned to something that is no window. */
  loseFocus(): void
  /** The displays have changed: windows that are out of reach come back. */
  rearrange(): void
}

interface StackOwner {
  displays(): Display[]
  changed(): void
  windowFocused(window: DeskWindow): void
  allClosed(): void
}

const LEVELS: WindowLevel[] = ['normal', 'floating', 'pop-up-menu', 'screen-saver']
/** In points; a phone has less. */
const ROOM_BESIDE_PANEL = 40

export function createWindowStack(owner: StackOwner): WindowStack {
  let stack: DeskWindow[] = []
  let focused: DeskWindow | null = null
  let lastId = 0
  /** Where windows that the core has placed stood when they appeared: who moves one later moves no other. */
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
    // A listener of "blur" may have moved the focus on.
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

  /** Windows that nobody has placed keep out from under those that somebody has. */
  function unplaced(size: Rectangle): Rectangle {
    const { workArea } = owner.displays()[0]!
    const taken = stack.flatMap((window) => (window.isVisible() && places.get(window)) || [])
    return fitInto(taken.reduce(roomBeside, workArea), centredIn(workArea, size))
  }

  function create(options: WindowOptions): DeskWindow {
    const { panel = false, focusable = true, minWidth = 0, minHeight = 0 } = options
    const events = createEventTable<WindowEvents>()
    const id = ++lastId

    let placed = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height }
    /** Nobody has said where it shall be. */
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
      // Panels keep the height of what they show, and their place where the display has room beside them.
      if (panel) {
        const isCramped = wanted.width + ROOM_BESIDE_PANEL > workArea.width
        return isCramped ? { ...wanted, x: fitting.x, width: fitting.width } : wanted
      }
      // What is larger than the display fills it.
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

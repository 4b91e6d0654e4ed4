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
import { createEventTable } from './event-table.ts'
import { centredIn, fitInto, nearestDisplay } from './geometry.ts'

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

export interface LoadingPage {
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
  /** The displays have changed: panels that are out of reach come back. */
  rearrange(): void
}

interface StackOwner {
  displays(): Display[]
  changed(): void
  windowFocused(window: DeskWindow): void
  allClosed(): void
}

const LEVELS: WindowLevel[] = ['normal', 'floating', 'pop-up-menu', 'screen-saver']

export function createWindowStack(owner: StackOwner): WindowStack {
  let stack: DeskWindow[] = []
  let focused: DeskWindow | null = null
  let lastId = 0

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

  function create(options: WindowOptions): DeskWindow {
    const { panel = false, focusable = true, minWidth = 0, minHeight = 0 } = options
    const events = createEventTable<WindowEvents>()
    const id = ++lastId

    let placed = firstPlace(options, owner.displays()[0]!.workArea)
    let background = options.background ?? ''
    let isVisible = false
    let isMinimised = false
    let isZoomed = false
    let isDestroyed = false
    let isLoading = true
    let wasReady = false
    let clicksPassThrough = false
    let receive: Receive | null = null

    /** Panels stand where the core puts them; other windows are kept on the display, as the system does. */
    function bounds(): Rectangle {
      if (panel) return { ...placed }
      const workArea = workAreaAround(placed)
      return isZoomed ? { ...workArea } : fitInto(workArea, placed)
    }

    function appear(): void {
      isMinimised = false
      raise(window)
      if (isVisible) return
      isVisible = true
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
      isMinimised: () => isMinimised,
      isZoomed: () => isZoomed,
      isLoading: () => isLoading,
      takesClicks: () => !clicksPassThrough,
      bounds,

      setBounds(wanted) {
        if (isDestroyed) return
        const next = { ...bounds(), ...wanted }
        isZoomed = false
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
            if (wasReady) return
            wasReady = true
            events.emit('ready-to-show')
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
        if (window.options.panel) window.setBounds(fitInto(workAreaAround(window.bounds()), window.bounds()))
      }
      owner.changed()
    },
  }
}

function firstPlace(options: WindowOptions, workArea: Rectangle): Rectangle {
  const { width, height, x, y } = options
  const centred = centredIn(workArea, { width, height })
  return { x: x ?? centred.x, y: y ?? centred.y, width, height }
}

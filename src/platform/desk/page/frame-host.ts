// The desk's page shows each window's page in a frame. All have the same origin, so the desk's page can watch the pointer, the
// keys, links and errors inside the frames, and can tell each page whether its window is visible.

import type { Point } from '../../desktop.ts'
import type { Report, WindowView } from '../wire.ts'
import { watchGestures } from './gesture.ts'
import { withKey } from './key.ts'

/** A report without the number of the page, which is added here. */
type PageReport = Unnumbered<Extract<Report, { kind: 'ask' | 'tell' }>>
type Unnumbered<Any> = Any extends unknown ? Omit<Any, 'page'> : never

export interface FrameHost {
  openPage(frame: Window, receive: (text: string) => void): HostedPage | undefined
  /** Adds the key to an address that needs it. */
  withKey(path: string): string
}

interface HostedPage {
  isCatcher: boolean
  report(report: PageReport): void
}

interface Surroundings {
  report(report: Report): void
  /** The window that holds a frame. */
  viewOf(frame: HTMLIFrameElement): WindowView | undefined
  pressed(view: WindowView, event: PointerEvent, at: Point): void
  /** The user has double-clicked the region with which the window is dragged. */
  zoomed(view: WindowView): void
  moved(at: Point): void
  hasFocus(frame: HTMLIFrameElement): boolean
  /** A frame has got or lost the browser's focus. */
  focusChanged(): void
  entered(view: WindowView): void
  keyPressed(event: KeyboardEvent): void
  watchKeys(window: Window): void
}

export interface FramePages extends FrameHost {
  /** Delivers a message to the page with this number. A page gets a new number when it is loaded again. */
  deliver(page: number, text: string): void
  go(page: number, url: string): void
}

interface OpenFrame {
  window: Window
  receive(text: string): void
}

const WINDOW_LEFT_MS = 50

// These elements can be clicked inside a drag region. The style sheet of the interface has the same list.
const CONTROLS = 'button, a, input, textarea, select, [role="button"], [role="switch"], [role="menuitem"]'

export function createFramePages(desk: Surroundings): FramePages {
  const frames = new Map<number, OpenFrame>()
  let lastPage = 0

  return {
    withKey,
    deliver: (page, text) => frames.get(page)?.receive(text),
    go(page, url) {
      const frame = frames.get(page)?.window as (Window & { mayLeaveFor?: string }) | undefined
      if (!frame) return
      frame.mayLeaveFor = url
      frame.location.href = url
    },

    openPage(window, receive) {
      const frame = window.frameElement as HTMLIFrameElement
      const view = desk.viewOf(frame)
      if (!view) return undefined
      for (const [number, earlier] of frames) {
        if (earlier.window === window || earlier.window.closed) frames.delete(number)
      }
      const page = ++lastPage
      frames.set(page, { window, receive })
      desk.report({ kind: 'page-opened', page, window: view.id })
      window.addEventListener('load', () => desk.report({ kind: 'page-finished', page }))

      watchInput(window, frame)
      keepFocus(window as Window & typeof globalThis, frame)
      watchLinks(window, page)
      watchErrors(window as Window & typeof globalThis, page)
      showVisibility(window, frame)
      return {
        isCatcher: view.isCatcher,
        report: (report) => desk.report({ ...report, page } as Report),
      }
    },
  }

  function watchInput(window: Window, frame: HTMLIFrameElement): void {
    const onDesk = ({ clientX, clientY }: MouseEvent): Point => {
      const { left, top } = frame.getBoundingClientRect()
      return { x: left + clientX, y: top + clientY }
    }
    const withView = (action: (view: WindowView) => void) => {
      const view = desk.viewOf(frame)
      if (view) action(view)
    }
    const press = (event: PointerEvent) => withView((view) => desk.pressed(view, event, onDesk(event)))
    window.addEventListener('pointerdown', press, true)
    window.addEventListener('dblclick', (event) => isOnDragRegion(event) && withView(desk.zoomed), true)
    // Moves that aren't trusted come from the desk itself, which sends them to windows that let clicks through.
    window.addEventListener('pointermove', (event) => event.isTrusted && desk.moved(onDesk(event)), true)
    window.addEventListener('keydown', desk.keyPressed, true)
    desk.watchKeys(window)
    watchGestures(window)
    window.addEventListener('focus', () => {
      withView(desk.entered)
      desk.focusChanged()
    })
    window.addEventListener('blur', desk.focusChanged)
    // The page must not get clicks in a drag region, since they move the window.
    for (const type of ['mousedown', 'mouseup', 'click', 'dblclick', 'contextmenu'] as const) {
      window.addEventListener(type, (event) => isOnDragRegion(event) && swallow(event), true)
    }
    window.addEventListener('copy', (event) => {
      const text = event.clipboardData?.getData('text/plain') || window.getSelection()?.toString()
      if (text) desk.report({ kind: 'copied', text })
    })
  }

  /**
   * Lets each window remember which of its elements has the focus while another window is in front. Otherwise, a page that
   * calls `focus()` would take the focus from the other window, and the browser would forget the element when the user leaves.
   */
  function keepFocus(window: Window & typeof globalThis, frame: HTMLIFrameElement): void {
    const { document } = window
    const { prototype } = window.HTMLElement
    const { focus } = prototype
    let waiting: HTMLElement | null = null
    let shown: EventTarget | null = null
    prototype.focus = function (options) {
      waiting = desk.hasFocus(frame) ? null : this
      if (!waiting) focus.call(this, options)
    }
    window.addEventListener('focusin', ({ target }) => {
      shown = (target as Element).matches(':focus-visible') ? target : null
    })
    // When the window loses the focus, "focusout" comes a moment before "blur", which still has to find the element.
    window.addEventListener('focusout', ({ target }) => {
      setTimeout(() => {
        if (shown === target) shown = null
      }, WINDOW_LEFT_MS)
    })
    window.addEventListener('blur', () => {
      waiting ??= shown as HTMLElement | null
    })
    // After a click into the window, the clicked element gets the focus.
    window.addEventListener('pointerdown', () => (waiting = null), true)
    window.addEventListener('focus', () =>
      setTimeout(() => {
        // Another window may have the focus again by now.
        if (!desk.hasFocus(frame)) return
        if (waiting?.isConnected && document.activeElement === document.body) {
          focus.call(waiting, { preventScroll: true })
        }
        waiting = null
      }),
    )
  }

  function watchLinks(window: Window, page: number): void {
    const openLink = (url: string) => desk.report({ kind: 'page-link', page, url })
    window.open = (url) => {
      if (url) openLink(new URL(url, window.location.href).href)
      return null
    }
    const follow = (event: MouseEvent) => {
      const link = (event.target as Element | null)?.closest?.('a')
      const isNewWindow = link?.target === '_blank' || event.ctrlKey || event.metaKey || event.button === 1
      if (!link?.href || !isNewWindow || event.defaultPrevented || event.button > 1) return
      event.preventDefault()
      openLink(link.href)
    }
    window.addEventListener('click', follow)
    window.addEventListener('auxclick', follow)
    // In browsers without this event, the policy of the desk's page still prevents other sites from being opened.
    window.navigation?.addEventListener('navigate', (event) => {
      const url = event.destination.url
      const isLeaving =
        !event.hashChange && event.navigationType !== 'reload' && event.downloadRequest === null
      if (!isLeaving || !event.cancelable || (window as { mayLeaveFor?: string }).mayLeaveFor === url) return
      event.preventDefault()
      desk.report({ kind: 'page-leaving', page, url })
    })
  }

  function watchErrors(window: Window & typeof globalThis, page: number): void {
    const tell = (message: string) => desk.report({ kind: 'page-error', page, message })
    const log = window.console.error
    window.console.error = (...parts: unknown[]) => {
      log.apply(window.console, parts)
      tell(parts.map(textOf).join(' '))
    }
    window.addEventListener('error', ({ message }) => tell(message))
    window.addEventListener('unhandledrejection', ({ reason }) =>
      tell(`Uncaught (in promise) ${textOf(reason)}`),
    )
  }

  /** Tells a page that it is hidden if its window is, even when the browser's tab is visible. */
  function showVisibility(window: Window, frame: HTMLIFrameElement): void {
    const isHidden = () => document.hidden || !desk.viewOf(frame)?.isVisible
    Object.defineProperties(window.document, {
      hidden: { get: isHidden },
      visibilityState: { get: () => (isHidden() ? 'hidden' : 'visible') },
    })
  }
}

export function isOnDragRegion({ target }: Event): boolean {
  const nearest = (target as Element | null)?.closest?.(`.drag-region, .no-drag, ${CONTROLS}`)
  return nearest?.classList.contains('drag-region') ?? false
}

function swallow(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

function textOf(value: unknown): string {
  // `instanceof Error` doesn't work here, since each frame has its own `Error` class.
  const { stack } = (value ?? {}) as { stack?: unknown }
  return typeof stack === 'string' ? stack : String(value)
}

// Draws the windows at the places that the core has for them, and lets the user move and resize them.

import { clamp } from '../../../shared/clamp.ts'
import type { Point, Rectangle } from '../../desktop.ts'
import { addressIn } from '../../page-address.ts'
import type { Report, WindowView } from '../wire.ts'
import { element } from './element.ts'
import { labelled, say } from './words.ts'

const EDGES = ['n', 'e', 's', 'w', 'ne', 'se', 'sw', 'nw'] as const
const BUTTONS = [
  { button: 'close', label: { en: 'Close', zh: '关闭' } },
  { button: 'minimise', label: { en: 'Minimise', zh: '最小化' } },
  { button: 'zoom', label: { en: 'Zoom', zh: '缩放' } },
] as const

/** At least this much of a window stays on the desk while the user drags it. */
const IN_REACH = 80

interface DrawnWindow {
  view: WindowView
  box: HTMLElement
  frame: HTMLIFrameElement
  /** Where the window is while the user drags it, since the core's answers come later than the pointer moves. */
  held: Rectangle | null
}

export interface Windows {
  draw(views: WindowView[], area: Rectangle): void
  viewOf(frame: HTMLIFrameElement): WindowView | undefined
  startMove(view: WindowView, event: PointerEvent, at: Point): void
  /** Call this when the pointer moves. Windows that let clicks through get the movement too, which the browser doesn't do. */
  pointerMoved(at: Point): void
  giveFocus(window: number): void
}

export function createWindows(layer: HTMLElement, report: (report: Report) => void): Windows {
  const drawn = new Map<number, DrawnWindow>()
  let area: Rectangle = { x: 0, y: 0, width: 0, height: 0 }
  let hovered: Element | null = null

  function open(view: WindowView): DrawnWindow {
    const { options, id, isCatcher } = view
    const name = options.title || options.route || document.title
    const frame = element('iframe', {
      title: name,
      data: { route: isCatcher ? 'catcher' : options.route },
      src: isCatcher ? `/catcher/${id}` : addressIn('/page/index.html', options),
      allow: 'clipboard-read; clipboard-write; microphone; fullscreen',
    })
    const box = element(
      'section',
      { className: 'window', ariaLabel: name, data: { window: String(id) } },
      frame,
    )
    const window: DrawnWindow = { view, box, frame, held: null }
    if (options.frame !== false && !options.panel && !isCatcher) box.append(buttonsOf(view))
    if (options.resizable !== false && !options.panel)
      box.append(...EDGES.map((edge) => edgeOf(window, edge)))
    layer.append(box)
    return window
  }

  function buttonsOf({ id, options }: WindowView): HTMLElement {
    const mayNot = {
      close: false,
      minimise: options.minimizable === false,
      zoom: options.maximizable === false,
    }
    const buttons = BUTTONS.map(({ button, label }) =>
      element('button', {
        className: button,
        title: say(label),
        ...labelled(label),
        disabled: mayNot[button],
        onclick: () => report({ kind: 'window-button', window: id, button }),
      }),
    )
    const place = options.windowButtons ?? { x: 12, y: 12 }
    const group = element('div', { className: 'window-buttons' }, ...buttons)
    Object.assign(group.style, { left: `${place.x}px`, top: `${place.y}px` })
    return group
  }

  function edgeOf(window: DrawnWindow, edge: (typeof EDGES)[number]): HTMLElement {
    return element('div', {
      className: `edge ${edge}`,
      onpointerdown(event) {
        const from = window.view.bounds
        const { minWidth = 200, minHeight = 120 } = window.view.options
        hold(window, event, { x: event.clientX, y: event.clientY }, globalThis.window, (x, y) => {
          const width = edge.includes('e') ? from.width + x : edge.includes('w') ? from.width - x : from.width
          const height = edge.includes('s')
            ? from.height + y
            : edge.includes('n')
              ? from.height - y
              : from.height
          const size = { width: Math.max(width, minWidth), height: Math.max(height, minHeight) }
          return {
            ...size,
            x: edge.includes('w') ? from.x + from.width - size.width : from.x,
            y: edge.includes('n') ? Math.max(from.y + from.height - size.height, area.y) : from.y,
          }
        })
      },
    })
  }

  /** Moves or resizes a window until the pointer is released. `place` returns the new bounds for the distance from the start. */
  function hold(
    window: DrawnWindow,
    event: PointerEvent,
    start: Point,
    /** The page that gets the pointer events: the desk's own, or the one in the window's frame. */
    page: Window,
    place: (x: number, y: number) => Rectangle,
  ): void {
    const target = event.target as Element
    target.setPointerCapture(event.pointerId)
    const follow = ({ clientX, clientY }: PointerEvent) => {
      const frame = page === globalThis.window ? { left: 0, top: 0 } : window.frame.getBoundingClientRect()
      const bounds = place(frame.left + clientX - start.x, frame.top + clientY - start.y)
      window.held = bounds
      put(window.box, bounds)
      report({ kind: 'place', window: window.view.id, ...bounds })
    }
    const letGo = () => {
      page.removeEventListener('pointermove', follow, true)
      window.held = null
    }
    page.addEventListener('pointermove', follow, true)
    page.addEventListener('pointerup', letGo, { once: true, capture: true })
    page.addEventListener('pointercancel', letGo, { once: true, capture: true })
  }

  function redraw(window: DrawnWindow, view: WindowView, level: number): void {
    const { box, frame } = window
    const wasVisible = window.view.isVisible
    window.view = view
    const { options, bounds } = view
    put(box, window.held ?? bounds)
    box.style.zIndex = String(level)
    box.style.background = options.transparent || view.isCatcher ? 'none' : view.background
    const fillsDesk = bounds.width >= area.width && bounds.height >= area.height && !options.panel
    toggle(box, {
      'is-visible': view.isVisible,
      'is-focused': view.isFocused,
      'is-clear': Boolean(options.transparent) || view.isCatcher,
      'has-shadow': options.shadow !== false && !view.isCatcher && !fillsDesk,
      'takes-clicks': view.takesClicks,
      'fills-desk': fillsDesk,
    })
    if (view.isVisible === wasVisible) return
    frame.contentDocument?.dispatchEvent(new Event('visibilitychange'))
  }

  function clickThroughWindowAt(at: Point): DrawnWindow | undefined {
    return [...drawn.values()].find(
      ({ view }) => view.isVisible && !view.takesClicks && contains(view.bounds, at),
    )
  }

  function takesClicks(element: Element): boolean {
    const holds = ({ frame }: DrawnWindow) => frame.contentDocument === element.ownerDocument
    return [...drawn.values()].find(holds)?.view.takesClicks ?? false
  }

  return {
    draw(views, newArea) {
      area = newArea
      for (const [id, { box, frame }] of drawn) {
        if (views.some((view) => view.id === id)) continue
        // If a frame is removed while it has the focus, the whole page loses it, as if the user had left.
        if (document.activeElement === frame) focus()
        box.remove()
        drawn.delete(id)
      }
      views.forEach((view, level) => {
        const window = drawn.get(view.id) ?? open(view)
        drawn.set(view.id, window)
        redraw(window, view, level)
      })
    },

    viewOf: (frame) => [...drawn.values()].find((window) => window.frame === frame)?.view,

    startMove(view, event, start) {
      const window = drawn.get(view.id)
      if (!window || view.options.movable === false) return
      const { bounds } = view
      hold(window, event, start, window.frame.contentWindow!, (x, y) => ({
        ...bounds,
        x: clamp(bounds.x + x, IN_REACH - bounds.width, area.width - IN_REACH),
        y: clamp(bounds.y + y, area.y, area.y + area.height - IN_REACH / 2),
      }))
    },

    pointerMoved(at) {
      const window = clickThroughWindowAt(at)
      const { x, y } = window?.view.bounds ?? { x: 0, y: 0 }
      const inside = { x: at.x - x, y: at.y - y }
      const under = window?.frame.contentDocument?.elementFromPoint(inside.x, inside.y) ?? null
      // No "pointerout" is sent to an element that is gone, nor into a window that takes clicks by now and gets it from the
      // browser.
      if (hovered && (!hovered.isConnected || takesClicks(hovered))) hovered = null
      if (under !== hovered) {
        if (hovered) send(hovered, ['pointerout', 'mouseout'], inside, under)
        if (under) send(under, ['pointerover', 'mouseover'], inside, hovered)
        hovered = under
      }
      if (under) send(under, ['pointermove', 'mousemove'], inside, null)
    },

    giveFocus(id) {
      const frame = drawn.get(id)?.frame
      const { activeElement } = document
      if (activeElement === frame) return
      if (frame) frame.contentWindow?.focus()
      // Otherwise the frame of a hidden window would keep the focus, and its page wouldn't notice when it is shown again.
      else if (activeElement instanceof HTMLIFrameElement) activeElement.blur()
    },
  }
}

function send(target: Element, types: string[], at: Point, relatedTarget: Element | null): void {
  for (const type of types) {
    const Kind = type.startsWith('pointer') ? PointerEvent : MouseEvent
    target.dispatchEvent(new Kind(type, { bubbles: true, clientX: at.x, clientY: at.y, relatedTarget }))
  }
}

function put(box: HTMLElement, { x, y, width, height }: Rectangle): void {
  Object.assign(box.style, {
    left: `${x}px`,
    top: `${y}px`,
    width: `${width}px`,
    height: `${height}px`,
  })
}

function toggle(box: HTMLElement, classes: Record<string, boolean>): void {
  for (const [name, isOn] of Object.entries(classes)) box.classList.toggle(name, isOn)
}

function contains({ x, y, width, height }: Rectangle, at: Point): boolean {
  return at.x >= x && at.x < x + width && at.y >= y && at.y < y + height
}

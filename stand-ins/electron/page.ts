// Prepares a page in the browser as Electron would do it: gives its preload script the module `electron`, and tells the page
// whether it is visible.

import type { Answer } from './sides.ts'

type Listener = (event: object, ...args: unknown[]) => void

/** Functions that the Mac adds to the page. With these, the page calls the application. */
interface Lines {
  standInInvoke(request: string, channel: string, args: unknown[]): void
  standInTell(channel: string, args: unknown[]): void
  standInOpen(url: string): void
  standInFault(what: string): void
}

/** Functions that `preparePage` adds to the page, for the Mac to call. */
export interface PreparedPage {
  standInHear(channel: string, args: unknown[]): void
  standInAnswer(request: string, answer: Answer): void
  standInShow(isSeen: boolean): void
}

interface Page extends Lines, PreparedPage, EventTarget {
  document: EventTarget & { querySelectorAll(selector: string): Iterable<Element> }
  getComputedStyle(element: Element): { appRegion: string }
  location: { href: string }
  open(url: string): null
}

interface Element {
  getBoundingClientRect(): { left: number; top: number; right: number; bottom: number }
}

interface Press extends Event {
  clientX: number
  clientY: number
  /** Empty for a click that was made with the keyboard. */
  pointerType?: string
}

interface Click {
  defaultPrevented: boolean
  preventDefault(): void
  composedPath(): { tagName?: string; target?: string; href: string }[]
}

/** Runs in the page before everything else. It is sent there as a text, so it can't use anything outside of this function. */
export function preparePage(
  isSeenAtFirst: boolean,
  preload: (require: (name: string) => unknown, module: object, exports: object) => void,
): void {
  const page = globalThis as unknown as Page
  const { standInInvoke, standInTell, standInOpen, standInFault } = page

  let isSeen = isSeenAtFirst
  Object.defineProperties(page.document, {
    hidden: { get: () => !isSeen },
    visibilityState: { get: () => (isSeen ? 'visible' : 'hidden') },
  })
  page.standInShow = (isSeenNow) => {
    if (isSeen === isSeenNow) return
    isSeen = isSeenNow
    page.document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  }

  const listeners = new Map<string, Set<Listener>>()
  page.standInHear = (channel, args) => {
    for (const listener of [...(listeners.get(channel) ?? [])]) listener({}, ...args)
  }

  const requests = new Map<string, (answer: Answer) => void>()
  page.standInAnswer = (request, answer) => requests.get(request)?.(answer)

  /** A copy of the values, as Electron makes it when they leave the page. Some values, such as functions, can't be copied. */
  function copied(channel: string, args: unknown[]): unknown[] {
    try {
      return structuredClone(args)
    } catch (error) {
      standInFault(`${channel}: An object could not be cloned. ${error}`)
      throw error
    }
  }

  /**
   * Checks that the preload script gives the page only plain objects, lists, functions and simple values, as Electron
   * requires.
   */
  function bridged(path: string, value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (![Object.prototype, Array.prototype].includes(Object.getPrototypeOf(value))) {
      standInFault(`contextBridge: ${path} is neither a plain object nor a list`)
    }
    for (const [name, member] of Object.entries(value)) bridged(`${path}.${name}`, member)
    return Object.freeze(value)
  }

  const electron = {
    contextBridge: {
      exposeInMainWorld: (name: string, value: unknown) =>
        Object.defineProperty(page, name, { value: bridged(name, value) }),
    },
    ipcRenderer: {
      async invoke(channel: string, ...args: unknown[]) {
        // The time makes the id unique after a reload, so that an answer for the earlier page isn't taken for one of this page.
        const request = `${performance.timeOrigin} ${requests.size}`
        const { promise, resolve } = Promise.withResolvers<Answer>()
        requests.set(request, resolve)
        standInInvoke(request, channel, copied(channel, args))
        const { value, error } = await promise
        if (error !== undefined) throw new Error(`Error invoking remote method '${channel}': ${error}`)
        return value
      },
      send: (channel: string, ...args: unknown[]) => standInTell(channel, copied(channel, args)),
      on: (channel: string, listener: Listener) =>
        listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener)),
      off: (channel: string, listener: Listener) => listeners.get(channel)?.delete(listener),
    },
    // A browser doesn't reveal the path.
    webUtils: { getPathForFile: () => '' },
  }
  const module = { exports: {} }
  preload(
    (name) => {
      if (name !== 'electron') standInFault(`A preload script in a sandbox has no module ${name}`)
      return electron
    },
    module,
    module.exports,
  )

  /**
   * Whether the pointer drags the window at this place. What the page shows on top doesn't matter to Chromium: of all elements there
   * that have an `app-region`, the last one in the document decides.
   */
  function dragsWindow({ clientX, clientY }: Press): boolean {
    let region = 'none'
    for (const element of page.document.querySelectorAll('*')) {
      const { appRegion } = page.getComputedStyle(element)
      if (appRegion === 'none') continue
      const { left, top, right, bottom } = element.getBoundingClientRect()
      if (clientX >= left && clientX < right && clientY >= top && clientY < bottom) region = appRegion
    }
    return region === 'drag'
  }

  let isDragging = false
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) {
    page.addEventListener(
      type,
      (event) => {
        const press = event as Press
        if (type === 'pointerdown') isDragging = dragsWindow(press)
        if (!isDragging || press.pointerType === '') return
        press.preventDefault()
        press.stopImmediatePropagation()
      },
      { capture: true },
    )
  }

  page.open = (url) => {
    standInOpen(new URL(url, page.location.href).href)
    return null
  }
  page.addEventListener('click', (event) => {
    const click = event as unknown as Click
    const link = click.composedPath().find(({ tagName }) => tagName === 'A')
    if (link?.target !== '_blank' || click.defaultPrevented) return
    click.preventDefault()
    standInOpen(link.href)
  })
}

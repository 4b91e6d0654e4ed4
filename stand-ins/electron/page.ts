// Electron's side of a page: `electron` for its preload script, and whether the page is seen.

import type { Answer } from './sides.ts'

type Listener = (event: object, ...args: unknown[]) => void

/** What the Mac puts into the page for this. */
interface Lines {
  standInInvoke(request: string, channel: string, args: unknown[]): void
  standInTell(channel: string, args: unknown[]): void
  standInOpen(url: string): void
  standInFault(what: string): void
}

/** What this puts there for the Mac. */
export interface PreparedPage {
  standInHear(channel: string, args: unknown[]): void
  standInAnswer(request: string, answer: Answer): void
  standInShow(isSeen: boolean): void
}

interface Page extends Lines, PreparedPage, EventTarget {
  document: EventTarget
  location: { href: string }
  open(url: string): null
}

interface Click {
  defaultPrevented: boolean
  preventDefault(): void
  composedPath(): { tagName?: string; target?: string; href: string }[]
}

/** Runs in the page before everything else. It goes there as a text, so it uses nothing from around it. */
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

  /** Values cross the borders of a page as copies. */
  function copied(channel: string, args: unknown[]): unknown[] {
    try {
      return structuredClone(args)
    } catch (error) {
      standInFault(`${channel}: An object could not be cloned. ${error}`)
      throw error
    }
  }

  /** Only plain objects, lists, functions and simple values reach the page from its preload script. */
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
        // Answers to the page that stood here before the last reload are nobody's.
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
    // A browser keeps the path to itself.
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

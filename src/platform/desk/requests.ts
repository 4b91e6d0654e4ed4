// Connects the requests and messages of pages with the handlers of the core, for pages in a browser and in tests.

import type { AskingPage, Desktop } from '../desktop.ts'
import { addressIn } from '../page-address.ts'
import type { DeskWindow } from './windows.ts'

export interface OpenPage {
  readonly window: DeskWindow
  ask(channel: string, ...args: unknown[]): Promise<unknown>
  tell(channel: string): void
  /** The page and its script have loaded. */
  finished(): void
  leave(): void
}

export interface RequestTable {
  readonly facility: Desktop['requests']
  /** Registers the page that is loaded in a window. `receive` gets the events that the core sends to the page. */
  openPage(window: DeskWindow, receive: (channel: string, payload: unknown[]) => void): OpenPage
  mayNavigate(url: string): boolean
}

export function createRequestTable(pagesAddress: () => string): RequestTable {
  const handlers = new Map<string, Parameters<Desktop['requests']['handle']>[1]>()
  const listeners = new Map<string, ((page: AskingPage) => void)[]>()
  let isAllowed = (_url: string) => false

  /** The address of a window's page. It comes from the window's options, so that a page can't claim to be another. */
  function addressOf({ options }: DeskWindow): string {
    if (options.catcherPage !== undefined) {
      return `data:text/html;charset=utf-8,${encodeURIComponent(options.catcherPage)}`
    }
    return addressIn(`${pagesAddress()}index.html`, options)
  }

  return {
    facility: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`"${channel}" already has a handler.`)
        handlers.set(channel, handler)
      },
      onMessage(channel, listener) {
        listeners.set(channel, [...(listeners.get(channel) ?? []), listener])
      },
      guardNavigation(decide) {
        isAllowed = decide
      },
      get pagesAddress() {
        return pagesAddress()
      },
    },

    openPage(window, receive) {
      const loading = window.loadPage(receive)
      const page: AskingPage = {
        url: addressOf(window),
        get window() {
          return window.isDestroyed() ? null : window
        },
        send(channel, ...payload) {
          if (loading.isCurrent()) receive(channel, payload)
        },
      }
      return {
        window,
        async ask(channel, ...args) {
          const handler = handlers.get(channel)
          if (!handler) throw new Error(`Nothing answers "${channel}".`)
          return handler(page, args)
        },
        tell(channel) {
          for (const listener of listeners.get(channel) ?? []) listener(page)
        },
        finished: loading.finished,
        leave: loading.leave,
      }
    },

    mayNavigate: (url) => isAllowed(url),
  }
}

// The stand-ins for Electron's `webContents` and `ipcMain`: the pages of the windows, and their requests to the main process.

import { EventEmitter } from 'node:events'
import type { IpcMain, IpcMainInvokeEvent, WindowOpenHandlerResponse } from 'electron'
import { hear, mac } from './connection.ts'
import { createEvent } from './events.ts'
import { check, complete, isText, refuse } from './strict.ts'

type OpenHandler = (details: { url: string }) => WindowOpenHandlerResponse

/**
 * Pages stay in here after they have ended, so that a late message from a closed window still
 * finds its page and can be checked with `isDestroyed`.
 */
const pages = new Map<number, Page>()

export class Page extends EventEmitter {
  readonly id: number
  private isGone = false
  private isBusy = false
  private openHandler: OpenHandler | null = null

  constructor(id: number) {
    super()
    this.id = id
    // The map and the caller of `new` get the same proxy, so that a sender taken from the map is
    // identical to the window's page. The private members have to stay TypeScript's own: members
    // with "#" can't be reached through a proxy.
    const page = complete<Page>('webContents', this)
    pages.set(id, page)
    // biome-ignore lint/correctness/noConstructorReturn: whoever holds the page is watched
    return page
  }

  isDestroyed(): boolean {
    return this.isGone
  }
  isLoading(): boolean {
    check(!this.isGone, 'Object has been destroyed')
    return this.isBusy
  }
  send(channel: string, ...args: unknown[]): void {
    check(!this.isGone, 'Object has been destroyed')
    check(isText(channel), 'Missing required channel argument')
    // The arguments are copied at once, so later changes to them don't reach the page, and a value
    // that can't be copied throws in the caller of `send`.
    void mac('push', this.id, channel, copied(`webContents.send(${channel})`, args))
  }
  copy(): void {
    this.edit('copy')
  }
  cut(): void {
    this.edit('cut')
  }
  paste(): void {
    this.edit('paste')
  }
  selectAll(): void {
    this.edit('selectAll')
  }
  replaceMisspelling(text: string): void {
    check(isText(text), 'webContents.replaceMisspelling: no text')
    this.edit(`replaceMisspelling ${text}`)
  }
  private edit(command: string): void {
    check(!this.isGone, 'Object has been destroyed')
    void mac('note', `webContents.${command}`)
  }
  setWindowOpenHandler(handler: OpenHandler): void {
    this.openHandler = handler
  }

  startLoading(): void {
    this.isBusy = true
    this.emit('did-start-loading')
  }
  finishLoading(): void {
    this.isBusy = false
    this.emit('did-finish-load')
    this.emit('did-stop-loading')
  }
  wantWindow(url: string): void {
    const answer = this.openHandler?.({ url })
    // Without a handler the answer is undefined, which is refused just like "allow". Only an
    // explicit "deny" passes.
    check(answer?.action === 'deny', `${url} would open in a window of Electron's own`)
  }
  end(): void {
    // Set before the event, so that listeners of "destroyed" already see the page as gone.
    this.isGone = true
    this.emit('destroyed')
  }
}

/** A copy of a value, as Electron makes it on the way to a page. Functions, promises and the like are refused. */
function copied<Value>(what: string, value: Value): Value {
  try {
    return structuredClone(value)
  } catch (error) {
    return refuse(`${what}: An object could not be cloned. ${error}`)
  }
}

const handlers = new Map<string, (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown>()

export const ipcMain = complete(
  'ipcMain',
  Object.assign(new EventEmitter(), {
    handle(channel, handler) {
      // A channel has one handler at most. A second one is refused rather than replacing the
      // first.
      check(!handlers.has(channel), `Attempted to register a second handler for '${channel}'`)
      handlers.set(channel, handler)
    },
  } satisfies Partial<IpcMain>),
)

/** The event of a request from a page. Its frame is null if the page is gone. */
function askedBy(id: number, url: string): IpcMainInvokeEvent {
  const sender = pages.get(id)!
  const senderFrame = sender.isDestroyed() ? null : { url }
  return createEvent({ sender, senderFrame, processId: 1, frameId: 1 }) as never
}

/** Emits an event of a page, unless the page was closed meanwhile. */
function tell(id: number, event: string, ...details: unknown[]): void {
  // The id must belong to a page that was created at some time; an ended one is fine and gets no
  // event.
  const page = pages.get(id)!
  if (!page.isDestroyed()) page.emit(event, ...details)
}

hear({
  async invoke(window, url, request, channel, args) {
    try {
      const handler = handlers.get(channel)
      check(handler, `No handler registered for '${channel}'`)
      // The handler may return a value or a promise. The result is copied inside the `try`, so an
      // answer that can't be copied reaches the page as an error instead of leaving its request
      // open.
      const value = copied(`The answer to ${channel}`, await handler(askedBy(window, url), ...args))
      void mac('answer', window, request, { value })
    } catch (error) {
      // Errors travel as text, such as "TypeError: No handler registered for 'save'", which
      // `preparePage` puts behind its own prefix before it rejects the request.
      void mac('answer', window, request, { error: String(error) })
    }
  },
  // Unlike `invoke`, this sends nothing back, and a channel without listeners is silently passed
  // over.
  tell: (window, url, channel, args) => void ipcMain.emit(channel, askedBy(window, url), ...args),
  navigated: (window, url) => tell(window, 'did-navigate', createEvent(), url, 200, 'OK'),
  loaded(window) {
    const page = pages.get(window)!
    if (!page.isDestroyed()) page.finishLoading()
  },
  logged: (window, level, message) => tell(window, 'console-message', createEvent({ level, message })),
  openWindow: (window, url) => pages.get(window)!.wantWindow(url),
  mayNavigate(window, url) {
    const attempt = createEvent({ url, isMainFrame: true })
    // The listeners run before `tell` returns, so their `preventDefault` is known on the next
    // line. If the page has ended, nobody is asked and the answer is true.
    tell(window, 'will-frame-navigate', attempt)
    return !attempt.defaultPrevented
  },
  crash: (window) => tell(window, 'render-process-gone', createEvent(), { reason: 'crashed' }),
})

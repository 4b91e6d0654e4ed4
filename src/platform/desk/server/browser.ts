// The core's side of the connection to the browser that draws the desk. The browser gets the whole state after each change,
// reports what the user does, and runs errands that only a browser can do.

import { errMsg } from '../../../shared/text.ts'
import type { OpenDialog } from '../dialogs.ts'
import { displayOf } from '../geometry.ts'
import type { OpenPage, RequestTable } from '../requests.ts'
import type { Seat } from '../seat.ts'
import type { DeskWindow, WindowStack } from '../windows.ts'
import {
  type DeskMessage,
  type DeskState,
  type Errand,
  type PageMessage,
  packArguments,
  type Report,
  unpackArguments,
} from '../wire.ts'
import { readReport } from './read-report.ts'

export interface Browser {
  isAttached(): boolean
  /** Lets the browser do something. Rejects if the browser refuses or none is connected. */
  run(task: Errand): Promise<string | null>
  stateChanged(): void
  /** Connects a browser, which gets its messages through `send`. A browser that was connected before is ignored from now on. */
  attach(send: (text: string) => void): AttachedBrowser
}

interface AttachedBrowser {
  /** Handles a message of the browser. Returns false if the message isn't valid. */
  receive(text: string): boolean
  leave(): void
}

interface Surroundings {
  seat: Seat
  stack: WindowStack
  requests: RequestTable
  state(): DeskState
  iconClicked(place: { x: number; y: number; width: number; height: number }): void
  quit(): void
  setOnline(isOnline: boolean): void
  copied(text: string): void
  keyPressed(key: string, isDown: boolean): void
}

const WINDOW_BUTTONS: Record<string, (window: DeskWindow) => void> = {
  close: (window) => window.close(),
  minimise: (window) => window.minimise(),
  zoom: (window) => window.zoom(),
  show: (window) => window.show(),
}

type Reports = { [Kind in Report['kind']]: (report: Extract<Report, { kind: Kind }>) => void }

export function createBrowser(desk: Surroundings): Browser {
  const { seat, stack, requests } = desk
  let send: ((text: string) => void) | null = null
  let pages = new Map<number, OpenPage>()
  let errands = new Map<number, PromiseWithResolvers<string | null>>()
  let lastErrand = 0
  let isStateDue = false
  let heardFocusChanges = 0

  /** The number in front says which page a message is for, so that the desk's page needn't parse the messages for others. */
  const sendToDesk = (message: DeskMessage) => send?.(`0 ${JSON.stringify(message)}`)
  const sendToPage = (page: number, message: PageMessage) => send?.(`${page} ${JSON.stringify(message)}`)
  const windowOf = (id: number) => stack.all().find((window) => window.id === id)

  function stateChanged(): void {
    if (isStateDue || !send) return
    isStateDue = true
    queueMicrotask(() => {
      isStateDue = false
      sendToDesk({ kind: 'state', state: desk.state(), heardFocusChanges })
    })
  }

  async function answer(report: Extract<Report, { kind: 'ask' }>): Promise<void> {
    const { page, call, channel } = report
    const asker = pages.get(page)
    if (!asker) return
    try {
      const value = await asker.ask(channel, ...unpackArguments(report))
      sendToPage(page, { kind: 'answer', call, value })
    } catch (error) {
      sendToPage(page, { kind: 'failure', call, message: errMsg(error) })
    }
  }

  const reports: Reports = {
    ask: answer,
    tell: ({ page, channel }) => pages.get(page)?.tell(channel),
    'page-opened': ({ page, window: id }) => {
      const window = windowOf(id)
      if (!window) return
      for (const [number, earlier] of pages) {
        if (earlier.window === window || earlier.window.isDestroyed()) pages.delete(number)
      }
      const receive = (channel: string, payload: unknown[]) =>
        sendToPage(page, { kind: 'event', channel, ...packArguments(payload) })
      pages.set(page, requests.openPage(window, receive))
    },
    'page-finished': ({ page }) => pages.get(page)?.finished(),
    'page-error': ({ page, message }) => pages.get(page)?.window.emit('console-error', message),
    'page-link': ({ page, url }) => pages.get(page)?.window.emit('open-link', url),
    'page-leaving': ({ page, url }) => {
      if (pages.has(page) && requests.mayNavigate(url)) sendToDesk({ kind: 'go', page, url })
    },

    focus({ window, focusChanges }) {
      heardFocusChanges = focusChanges
      if (window === 0) stack.loseFocus()
      else windowOf(window)?.focus()
      // The page ignores the focus in each state until a state shows that the core knows the user's last choice.
      stateChanged()
    },
    place: ({ window, x, y, width, height }) => windowOf(window)?.setBounds({ x, y, width, height }),
    'window-button': ({ window: id, button }) => {
      const window = windowOf(id)
      if (window && Object.hasOwn(WINDOW_BUTTONS, button)) WINDOW_BUTTONS[button]!(window)
    },
    surroundings: ({ width, height, scaleFactor, isDark, isOnline }) => {
      seat.arrange([displayOf(width, height, scaleFactor)])
      seat.setAppearance(isDark ? 'dark' : 'light')
      desk.setOnline(isOnline)
      // Unless it has only one, the page doesn't show its windows until it gets a state with their places for this size.
      stateChanged()
    },
    input: seat.pointAt,
    shortcut: ({ keys }) => seat.press(keys),
    key: ({ key, isDown }) => desk.keyPressed(key, isDown),
    'menu-bar-icon': desk.iconClicked,
    activate: () => seat.emit('activate'),
    quit: desk.quit,
    dialog: ({ dialog: id, answer }) =>
      answerDialog(
        seat.dialogs().find((dialog) => dialog.id === id),
        answer,
      ),
    notice: ({ notice: id, isClicked }) => {
      const notice = seat.notices().find((open) => open.id === id)
      if (isClicked) notice?.click()
      else notice?.dismiss()
    },
    copied: ({ text }) => desk.copied(text),
    'errand-done': ({ errand, result }) => errands.get(errand)?.resolve(result),
    'errand-failed': ({ errand, message }) => errands.get(errand)?.reject(new Error(message)),
  }

  function detach(): void {
    send = null
    for (const page of pages.values()) page.leave()
    for (const errand of errands.values()) errand.reject(new Error('The browser page of Ombrel was closed.'))
    pages = new Map()
    errands = new Map()
    heardFocusChanges = 0
  }

  return {
    isAttached: () => send !== null,
    async run(task) {
      if (!send) throw new Error('No browser shows Ombrel right now.')
      const errand = ++lastErrand
      const done = Promise.withResolvers<string | null>()
      errands.set(errand, done)
      sendToDesk({ kind: 'errand', errand, task })
      return done.promise.finally(() => errands.delete(errand))
    },
    stateChanged,
    attach(newSend) {
      detach()
      send = newSend
      return {
        receive(text) {
          // A browser may still send messages before it hears that another has replaced it. They must not reach the other's
          // pages.
          if (send !== newSend) return true
          const report = readReport(text)
          if (!report) return false
          ;(reports[report.kind] as (report: Report) => void)(report)
          return true
        },
        leave() {
          if (send === newSend) detach()
        },
      }
    },
  }
}

function answerDialog(dialog: OpenDialog | undefined, answer: unknown): void {
  if (dialog?.kind === 'question') dialog.answer(typeof answer === 'number' ? answer : null)
  if (dialog?.kind === 'open') dialog.answer(Array.isArray(answer) ? answer.map(String) : [])
  if (dialog?.kind === 'save') dialog.answer(typeof answer === 'string' ? answer : null)
}

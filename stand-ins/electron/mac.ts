// A Mac for tests that run the application with the stand-in for Electron. The application shows its windows on this Mac, and the
// test can look at them, press keys and answer questions.

import { type AddressInfo, createServer, type Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserContext, Page } from 'playwright-core'
import { type ShownWindow, showWindow } from './shown-window.ts'
import type { ApplicationSide, MacSide } from './sides.ts'
import { type Call, converse } from './wire.ts'

interface Question {
  id: number
  message: string
  press(button: string): void
}

export interface Mac {
  /** The environment variables with which the application has to be started. */
  environment: Record<string, string>
  /**
   * Everything that a real Electron would refuse, and errors that nothing has caught. At the end of a test this must be empty.
   */
  faults: string[]
  /** What the application has done on the machine, such as "shell.openPath /tmp". */
  deeds: string[]
  /** Calls a function in the running application. If several are running, in the one that was started last. */
  readonly application: Call<ApplicationSide>
  /** The ids of all processes of the application, with the latest last. */
  processes: number[]
  /** The routes of all windows that the application has opened. */
  opened: string[]
  /** Waits until the window with this route has loaded its page. The route of the main window is empty. */
  window(route?: string): Promise<ShownWindow>
  /** The web pages that the application has opened. */
  visited: Page[]
  /** The questions that are waiting for an answer. */
  questions: Question[]
  /** The paths that the user chooses in the next file dialogs. */
  chosen: string[]
  close(): Promise<void>
}

const PATIENCE_MS = 30_000

/** Starts a Mac. Without a browser, the windows exist but have no pages. */
export async function startMac(browser?: BrowserContext): Promise<Mac> {
  const sockets = new Set<Socket>()
  const windows = new Set<ShownWindow>()
  const applications = new Map<number, Call<ApplicationSide>>()
  const server = createServer(receive)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))

  const mac: Mac = {
    environment: {
      ELECTRON_OVERRIDE_DIST_PATH: import.meta.dirname,
      OMBREL_STAND_IN_MAC: String((server.address() as AddressInfo).port),
    },
    faults: [],
    deeds: [],
    get application() {
      const last = [...applications.values()].at(-1)
      if (!last) throw new Error('No application runs.')
      return last
    },
    processes: [],
    opened: [],
    async window(route = '') {
      for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await wait(20)) {
        const found = [...windows].find((window) => window.route === route && window.isLoaded)
        if (found) return found
      }
      throw new Error(`There is no window "${route}". ${mac.faults.join('\n')}`)
    },
    visited: [],
    questions: [],
    chosen: [],
    async close() {
      for (const socket of sockets) socket.destroy()
      await new Promise((resolve) => server.close(resolve))
    },
  }

  function receive(socket: Socket): void {
    const application: Call<ApplicationSide> = converse<ApplicationSide, MacSide>(socket, {
      started(processId) {
        applications.set(processId, application)
        mac.processes.push(processId)
      },
      fault: (what) => void mac.faults.push(what),
      note: (deed) => void mac.deeds.push(deed),

      async openPage(id, options): Promise<void> {
        mac.opened.push(options.route)
        if (!browser) return void application('loaded', id)
        const window = showWindow(browser, application, id, options, mac.faults)
        windows.add(window)
        await window.load()
      },
      closePage: (id) => end(find(id)),
      show: (id, isSeen) => find(id)?.show(isSeen),
      resize: (id, width, height) => find(id)?.resize(width, height),
      push: (id, channel, args) => find(id)?.push(channel, args),
      answer: (id, request, answer) => find(id)?.answer(request, answer),

      ask: (id, { message, buttons = [] }) =>
        new Promise((resolve) => {
          const press = (button: string) => {
            withdraw(id)
            resolve(buttons.indexOf(button))
          }
          mac.questions.push({ id, message, press })
        }),
      withdraw,
      choose: async () => mac.chosen,
      async openLink(url) {
        mac.deeds.push(`shell.openExternal ${url}`)
        if (!browser || !/^https?:/.test(url)) return
        const page = await browser.newPage()
        await page.goto(url)
        mac.visited.push(page)
      },
      passOn: (processId, commandLine) =>
        void applications.get(processId)?.('happens', 'app', 'second-instance', commandLine, '/'),
    })
    const own = () => [...windows].filter((window) => window.application === application)
    const find = (id: number) => own().find((window) => window.id === id)
    sockets.add(socket)
    socket.on('close', () => {
      sockets.delete(socket)
      for (const [id, ended] of applications) if (ended === application) applications.delete(id)
      own().forEach(end)
    })
  }

  function withdraw(question: number): void {
    mac.questions = mac.questions.filter(({ id }) => id !== question)
  }

  function end(window: ShownWindow | undefined): void {
    if (window && windows.delete(window)) window.end()
  }

  return mac
}

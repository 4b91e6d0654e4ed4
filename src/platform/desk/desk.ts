// The desk: the application's windows in one browser page. This process keeps the whole desktop; a browser that is
// attached through `listen` draws it and reports what the person does.
//
// Tests need no browser. They sit down at the desk themselves:
//   const desk = createDesk()
//   useDesktop(desk)
//   const page = desk.seat.openPage(desk.windows.all()[0]!)   // the page has loaded
//   await page.ask('todos:list')                              // a request, as the page makes it
//   page.received                                             // what the core has pushed: [channel, ...payload]
//   desk.seat.dialogs()[0].answer(0); desk.seat.press('Control+M'); desk.seat.emit('open-url', 'ombrel://…')

import { join } from 'node:path'
import type { Desktop, DesktopEvents, Display, Point, QuitAttempt, UpdateFacility } from '../desktop.ts'
import { createBrowser } from './browser.ts'
import { createDialogs } from './dialogs.ts'
import { createEventTable } from './event-table.ts'
import { displayOf, nearestDisplay } from './geometry.ts'
import { createInstanceLock } from './instance-lock.ts'
import { keyFileKeychain } from './keychain.ts'
import { createNotices } from './notices.ts'
import { linkTo, rememberedPlace, rememberPlace } from './place.ts'
import { quitOnSignals, startAgain } from './process-end.ts'
import { createRequestTable } from './requests.ts'
import type { Seat, TestPage, UpdateReports } from './seat.ts'
import { type DeskServer, type ServedDesk, serveDesk } from './server.ts'
import { readKeys } from './shortcut-keys.ts'
import { describeState } from './state.ts'
import { openAddress, openPath, revealPath } from './system-opener.ts'
import { createWindowStack, type DeskWindow } from './windows.ts'

export type { TestPage } from './seat.ts'

export interface DeskOptions {
  name?: string
  version?: string
  isPackaged?: boolean
  resourcesFolder?: string
  applicationFolder?: string
  /** The built interface. */
  pagesFolder?: string
  /** The built scripts of the desk's own page. */
  deskFolder?: string
  locale?: string
  displays?: Display[]
  /** This process is the application: quitting ends it, and files open in other programs. Tests leave it out. */
  ownsProcess?: boolean
}

export interface Desk extends Desktop {
  readonly windows: {
    create: (...args: Parameters<Desktop['windows']['create']>) => DeskWindow
    all(): DeskWindow[]
  }
  readonly seat: Seat
  /** Lets a browser draw the desk; gives the whole link, with its secret. */
  listen(port?: number): Promise<string>
  close(): void
}

export function createDesk(options: DeskOptions = {}): Desk {
  const { name = 'Ombrel', applicationFolder = process.cwd(), ownsProcess = false } = options
  const events = createEventTable<DesktopEvents>()
  const updateReports = createEventTable<UpdateReports>()

  let displays = options.displays ?? [displayOf(1440, 900)]
  let pointer: Point = { x: 0, y: 0 }
  let isDark = false
  let isOnline = true
  let lastInputAt = Date.now()
  let clipboardText = ''
  let linkScheme = 'ombrel'
  let wakeLocks = 0
  let isQuitting = false
  let willStartAgain = false
  let ending: ReturnType<Seat['ending']> = null
  let server: DeskServer | null = null
  const opened: string[] = []
  const shortcuts = new Map<string, () => void>()

  const changed = () => browser.stateChanged()
  const lock = createInstanceLock((commandLine) => events.emit('second-instance', commandLine))
  const dialogs = createDialogs(changed)
  const notices = createNotices(changed)
  const requests = createRequestTable(() => `${server?.origin ?? 'http://127.0.0.1'}/page/`)
  const stack = createWindowStack({
    displays: () => displays,
    changed,
    windowFocused: (window) => events.emit('window-focus', window),
    // Nobody is told of windows that go because the application quits.
    allClosed: () => isQuitting || events.emit('all-windows-closed'),
  })
  const state = () =>
    describeState(stack.all(), dialogs.open(), notices.open(), [...shortcuts.keys()], wakeLocks > 0)

  function end(exitCode: number): void {
    lock.release()
    server?.close(willStartAgain ? 'restart' : 'quit')
    ending = { exitCode, startsAgain: willStartAgain }
    if (!ownsProcess) return
    if (willStartAgain) startAgain()
    process.exit(exitCode)
  }

  function quit(): void {
    let prevented = false
    const attempt: QuitAttempt = {
      get prevented() {
        return prevented
      },
      prevent() {
        prevented = true
      },
    }
    events.emit('before-quit', attempt)
    if (prevented) return
    isQuitting = true
    for (const window of stack.all()) window.close()
    isQuitting = false
    if (stack.all().length > 0) return
    events.emit('will-quit')
    events.emit('quit', 0)
    end(0)
  }

  async function openLink(url: string): Promise<void> {
    opened.push(url)
    if (!server) return
    if (!/^(https?|mailto):/i.test(url)) {
      const complaint = ownsProcess ? await openAddress(url) : ''
      if (complaint) throw new Error(complaint)
      return
    }
    const isOpen = browser.isAttached() && (await browser.run({ kind: 'open-link', url })) === 'open'
    // Browsers open a tab only right after a click; otherwise the person clicks this.
    if (!isOpen) notices.show({ title: `${name} has a page for you`, body: url, link: url })
  }

  async function reveal(path: string): Promise<void> {
    const complaint = await revealPath(path)
    if (complaint) notices.show({ title: 'It lies here', body: path })
  }

  const seat: Seat = {
    openPage(window) {
      const received: TestPage['received'] = []
      const page = requests.openPage(window, (channel, payload) =>
        received.push([channel, ...structuredClone(payload)]),
      )
      page.finished()
      return {
        ask: async (channel, ...args) => structuredClone(await page.ask(channel, ...structuredClone(args))),
        tell: page.tell,
        received,
      }
    },
    dialogs: dialogs.open,
    notices: notices.open,
    opened,
    press(keys) {
      shortcuts.get(keys)?.()
      return shortcuts.has(keys)
    },
    pointAt(point) {
      pointer = { x: point.x, y: point.y }
      lastInputAt = Date.now()
    },
    arrange(newDisplays) {
      displays = newDisplays
      stack.rearrange()
    },
    setAppearance(appearance) {
      if (isDark === (appearance === 'dark')) return
      isDark = !isDark
      events.emit('appearance-changed')
    },
    emit: events.emit,
    reportUpdate: updateReports.emit,
    ending: () => ending,
  }

  const browser = createBrowser({
    seat,
    stack,
    requests,
    state,
    // The icon stands for the agent in the menu bar, which knows physical pixels only.
    iconClicked({ x, y, width, height }) {
      const scale = displays[0]!.scaleFactor
      const [px, py, pw, ph] = [x, y, width, height].map((length) => Math.round(length * scale))
      events.emit('open-url', `${linkScheme}://tray/toggle?x=${px}&y=${py}&w=${pw}&h=${ph}`)
    },
    quit,
    setOnline(now) {
      isOnline = now
    },
    copied(text) {
      clipboardText = text
    },
  })

  return {
    application: {
      version: options.version ?? '0.0.0',
      isPackaged: options.isPackaged ?? false,
      resourcesFolder: options.resourcesFolder ?? join(applicationFolder, 'resources'),
      applicationFolder,
      executable: process.execPath,
      locale: () => options.locale ?? Intl.DateTimeFormat().resolvedOptions().locale,
      isReady: () => true,
      whenReady: async () => {},
      takeSingleInstanceLock() {
        const isFirst = lock.take()
        const running = isFirst || !ownsProcess ? null : rememberedPlace()
        // Whoever starts the application again may have closed its page. Written past the log, which keeps no secrets.
        if (running) process.stdout.write(`${name} is running at ${linkTo(running)}\n`)
        return isFirst
      },
      releaseSingleInstanceLock: lock.release,
      isInApplicationsFolder: () => true,
      registerLinkScheme(scheme) {
        linkScheme = scheme
      },
      // The desk has no dock.
      setDockIcon: () => {},
      isDockIconVisible: () => true,
      showDockIcon: () => {},
      quit,
      exit: end,
      relaunch() {
        willStartAgain = true
      },
    },
    on: events.on,
    windows: { create: stack.create, all: stack.all },
    requests: requests.facility,
    screen: {
      primary: () => displays[0]!,
      all: () => displays,
      nearest: (point) => nearestDisplay(displays, point),
      pointer: () => pointer,
      isDark: () => isDark,
    },
    shortcuts: {
      register(keys, action) {
        if (shortcuts.has(keys) || !readKeys(keys)) return false
        shortcuts.set(keys, action)
        changed()
        return true
      },
      isRegistered: (keys) => shortcuts.has(keys),
      unregister(keys) {
        shortcuts.delete(keys)
        changed()
      },
      unregisterAll() {
        shortcuts.clear()
        changed()
      },
    },
    open: {
      link: openLink,
      async path(path) {
        opened.push(path)
        return ownsProcess ? openPath(path) : ''
      },
      reveal(path) {
        opened.push(path)
        if (ownsProcess) void reveal(path)
      },
    },
    dialogs: dialogs.facility,
    notifications: { isSupported: () => true, show: notices.show },
    clipboard: {
      async writeText(text) {
        clipboardText = text
        if (browser.isAttached()) await browser.run({ kind: 'write-text', text })
      },
      // Browsers ask the person before a page may read the clipboard, so what was copied here is known by itself.
      readText: async () => clipboardText,
      async writeImage(png) {
        if (!browser.isAttached()) return
        await browser.run({ kind: 'write-image', png: Buffer.from(png).toString('base64') })
      },
    },
    keychain: keyFileKeychain,
    power: {
      keepAwake() {
        let isHeld = true
        wakeLocks += 1
        changed()
        return () => {
          if (isHeld) wakeLocks -= 1
          isHeld = false
          changed()
        }
      },
      idleSeconds: () => Math.floor((Date.now() - lastInputAt) / 1000),
      isOnline: () => isOnline,
    },
    isTrustedForAccessibility: () => true,
    // The desk runs what was built here, so there is nothing newer to look for.
    updates: {
      check: async () => {},
      quitAndInstall: quit,
      on: updateReports.on as UpdateFacility['on'],
    },

    seat,
    async listen(port = 0) {
      if (ownsProcess) quitOnSignals(quit)
      const served: ServedDesk = {
        name,
        pagesFolder: options.pagesFolder ?? join(applicationFolder, 'dist', 'page'),
        deskFolder: options.deskFolder ?? join(applicationFolder, 'dist', 'desk'),
        browser,
        state,
        catcherPage: (id) => stack.all().find((window) => window.id === id)?.options.catcherPage,
      }
      const before = ownsProcess && port === 0 ? rememberedPlace() : null
      // Another program may have taken the port in the meantime.
      server =
        (before && (await serveDesk(served, before).catch(() => null))) || (await serveDesk(served, { port }))
      if (ownsProcess) rememberPlace(server.place)
      return linkTo(server.place)
    },
    close: () => {
      lock.release()
      server?.close('quit')
    },
  }
}

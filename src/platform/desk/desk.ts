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

import type { Desktop, DesktopEvents, Display, Point, QuitAttempt, UpdateFacility } from '../desktop.ts'
import { createDialogs, type OpenDialog } from './dialogs.ts'
import { createEventTable, type EventTable } from './event-table.ts'
import { displayOf, nearestDisplay } from './geometry.ts'
import { createInstanceLock } from './instance-lock.ts'
import { keyFileKeychain } from './keychain.ts'
import { createNotices, type OpenNotice } from './notices.ts'
import { createRequestTable } from './requests.ts'
import type { DeskWindow } from './windows.ts'
import { createWindowStack } from './windows.ts'

export interface DeskOptions {
  version?: string
  isPackaged?: boolean
  resourcesFolder?: string
  applicationFolder?: string
  locale?: string
  displays?: Display[]
}

type UpdateReports = {
  available: (version: string) => void
  downloaded: (version: string) => void
  staged: () => void
  'quit-for-update': () => void
  failed: (error: Error) => void
}

export interface TestPage {
  ask(channel: string, ...args: unknown[]): Promise<unknown>
  tell(channel: string): void
  readonly received: [channel: string, ...payload: unknown[]][]
}

/** What happens at the desk from outside: the browser's page reports it, and tests do it by hand. */
export interface Seat {
  /** Loads the page of a window to its end. */
  openPage(window: DeskWindow): TestPage
  dialogs(): OpenDialog[]
  notices(): OpenNotice[]
  /** Links, files and folders that the core has opened, in order. */
  readonly opened: string[]
  /** Presses a global shortcut; false when nobody has registered it. */
  press(keys: string): boolean
  pointAt(point: Point): void
  arrange(displays: Display[]): void
  setAppearance(appearance: 'light' | 'dark'): void
  emit: EventTable<DesktopEvents>['emit']
  reportUpdate: EventTable<UpdateReports>['emit']
  /** How the application has ended; null while it runs. */
  ending(): { exitCode: number; startsAgain: boolean } | null
}

export interface Desk extends Desktop {
  readonly windows: {
    create: (...args: Parameters<Desktop['windows']['create']>) => DeskWindow
    all(): DeskWindow[]
  }
  readonly seat: Seat
}

export function createDesk(options: DeskOptions = {}): Desk {
  const events = createEventTable<DesktopEvents>()
  const updateReports = createEventTable<UpdateReports>()
  const changed = () => {}

  let displays = options.displays ?? [displayOf(1440, 900)]
  let pointer: Point = { x: 0, y: 0 }
  let isDark = false
  let lastInputAt = Date.now()
  let clipboardText = ''
  let startsAgain = false
  let ending: ReturnType<Seat['ending']> = null
  const opened: string[] = []
  const shortcuts = new Map<string, () => void>()

  const lock = createInstanceLock((commandLine) => events.emit('second-instance', commandLine))
  const dialogs = createDialogs(changed)
  const notices = createNotices(changed)
  const requests = createRequestTable(() => 'http://127.0.0.1/page/')
  const stack = createWindowStack({
    displays: () => displays,
    changed,
    windowFocused: (window) => events.emit('window-focus', window),
    allClosed: () => events.emit('all-windows-closed'),
  })

  function end(exitCode: number): void {
    lock.release()
    ending = { exitCode, startsAgain }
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
    for (const window of stack.all()) window.close()
    if (stack.all().length > 0) return
    events.emit('will-quit')
    events.emit('quit', 0)
    end(0)
  }

  return {
    application: {
      version: options.version ?? '0.0.0',
      isPackaged: options.isPackaged ?? false,
      resourcesFolder: options.resourcesFolder ?? 'resources',
      applicationFolder: options.applicationFolder ?? process.cwd(),
      executable: process.execPath,
      locale: () => options.locale ?? Intl.DateTimeFormat().resolvedOptions().locale,
      isReady: () => true,
      whenReady: async () => {},
      takeSingleInstanceLock: lock.take,
      releaseSingleInstanceLock: lock.release,
      isInApplicationsFolder: () => true,
      registerLinkScheme: () => {},
      setDockIcon: () => {},
      isDockIconVisible: () => true,
      showDockIcon: () => {},
      quit,
      exit: end,
      relaunch() {
        startsAgain = true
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
        if (shortcuts.has(keys)) return false
        shortcuts.set(keys, action)
        return true
      },
      isRegistered: (keys) => shortcuts.has(keys),
      unregister: (keys) => void shortcuts.delete(keys),
      unregisterAll: () => shortcuts.clear(),
    },
    open: {
      async link(url) {
        opened.push(url)
      },
      async path(path) {
        opened.push(path)
        return ''
      },
      reveal: (path) => void opened.push(path),
    },
    dialogs: dialogs.facility,
    notifications: { isSupported: () => true, show: notices.show },
    clipboard: {
      async writeText(text) {
        clipboardText = text
      },
      readText: async () => clipboardText,
      writeImage: async () => {},
    },
    keychain: keyFileKeychain,
    power: {
      keepAwake: () => () => {},
      idleSeconds: () => Math.floor((Date.now() - lastInputAt) / 1000),
      isOnline: () => true,
    },
    isTrustedForAccessibility: () => true,
    updates: {
      check: async () => {},
      quitAndInstall: quit,
      on: updateReports.on as UpdateFacility['on'],
    },

    seat: {
      openPage(window) {
        const received: TestPage['received'] = []
        const page = requests.openPage(window, (channel, payload) => received.push([channel, ...payload]))
        page.finished()
        return { ask: page.ask, tell: page.tell, received }
      },
      dialogs: dialogs.open,
      notices: notices.open,
      opened,
      press(keys) {
        shortcuts.get(keys)?.()
        return shortcuts.has(keys)
      },
      pointAt(point) {
        pointer = point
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
    },
  }
}

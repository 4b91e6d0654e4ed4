// The desk is a desktop in a browser page, which shows all windows of the application. This process keeps the state of the whole
// desktop. A browser that connects after `listen` draws it and reports what the user does.
//
// Tests need no browser. They use the desk directly, as a user would:
//   const desk = createDesk()
//   useDesktop(desk)
//   const page = desk.seat.openPage(desk.windows.all()[0]!)   // the page has loaded
//   await page.ask('todos:list')                              // a request, as the page makes it
//   page.received                                             // what the core has pushed: [channel, ...payload]
//   desk.seat.dialogs()[0].answer(0); desk.seat.press('Control+M'); desk.seat.emit('open-url', 'ombrel://…')

import { join } from 'node:path'
import type { InterfaceLanguage } from '../../shared/interface-language.ts'
import type { Desktop, DesktopEvents, UpdateEvents } from '../desktop.ts'
import { createEventTable } from '../event-table.ts'
import { quitOnSignals } from '../quit-on-signals.ts'
import { type ApplicationOptions, createApplication } from './application.ts'
import { secretText } from './cryptography.ts'
import { createDialogs } from './dialogs.ts'
import { fetchThrough } from './fetch-through.ts'
import { forgetOldDrops } from './files.ts'
import { type Keyboard, shareKeyboard } from './keyboard.ts'
import { keyFileKeychain } from './keychain.ts'
import { createLinksAndClipboard } from './links-and-clipboard.ts'
import { createNotifications } from './notifications.ts'
import { createPictures } from './pictures.ts'
import { createRequestTable } from './requests.ts'
import type { Seat, TestPage } from './seat.ts'
import { createBrowser } from './server/browser.ts'
import { agreeOnNextSecret, linkTo, rememberedPlace, rememberPlace } from './server/desk-place.ts'
import { type DeskServer, type ServedDesk, serveDesk } from './server/server.ts'
import { describeState } from './server/state.ts'
import { createShortcuts } from './shortcuts.ts'
import { createSurroundings } from './surroundings.ts'
import { createWindowStack, type DeskWindow } from './windows.ts'

export type { TestPage } from './seat.ts'

export interface DeskOptions extends ApplicationOptions {
  /** The folder of the built interface. */
  pagesFolder?: string
  /** The folder of the built scripts for the desk's own page. */
  deskFolder?: string
}

export interface Desk extends Desktop {
  readonly windows: {
    create: (...args: Parameters<Desktop['windows']['create']>) => DeskWindow
    all(): DeskWindow[]
  }
  readonly seat: Seat
  /** Resolves once a browser has received the page of a window. */
  readonly firstPage: Promise<void>
  /** Sets the function that returns the language of the desk's own words. */
  speak(language: () => InterfaceLanguage): void
  /**
   * Sets the function that returns what goes on after the application has quit, in a short sentence for the user. It is empty
   * if nothing does.
   */
  sayAtEnd(whatGoesOn: () => string): void
  /** Lets a browser connect. Returns the link to open, which contains the secret key. */
  listen(port?: number): Promise<string>
  close(): void
}

export function createDesk(options: DeskOptions = {}): Desk {
  const { ownsProcess = false } = options
  let language = (): InterfaceLanguage => 'en'
  let whatGoesOn = () => ''
  const events = createEventTable<DesktopEvents>()
  const updateReports = createEventTable<UpdateEvents>()
  const firstPage = Promise.withResolvers<void>()
  let server: DeskServer | null = null
  let keyboard: Keyboard | null = null

  const changed = () => browser.stateChanged()
  const dialogs = createDialogs(changed)
  const notices = createNotifications(changed)
  const shortcuts = createShortcuts(changed)
  const requests = createRequestTable(() => `${server?.origin ?? 'http://127.0.0.1'}/page/`)
  const surroundings = createSurroundings({
    wakefulness: changed,
    displays: () => stack.rearrange(),
    appearance: () => events.emit('appearance-changed'),
  })
  const stack = createWindowStack({
    displays: surroundings.screen.all,
    changed,
    windowFocused: (window) => events.emit('window-focus', window),
    // When the application quits and closes its windows, the core needn't hear this.
    allClosed: () => application.isQuitting || events.emit('all-windows-closed'),
  })
  const application = createApplication(options, {
    events,
    windows: stack.all,
    closeServer: (reason) =>
      server?.close(
        reason === 'restart' ? `restart ${agreeOnNextSecret(server.place)}` : `quit ${whatGoesOn()}`.trim(),
      ),
  })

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
    get opened() {
      return linksAndClipboard.opened
    },
    press: shortcuts.press,
    pointAt: surroundings.pointAt,
    arrange: surroundings.arrange,
    setAppearance: surroundings.setAppearance,
    emit: events.emit,
    reportUpdate: updateReports.emit,
    ending: application.ending,
  }

  const state = () =>
    describeState({
      windows: stack.all(),
      dialogs: dialogs.open(),
      notices: notices.open(),
      shortcuts: shortcuts.registered(),
      keepsAwake: surroundings.keepsAwake(),
      language: language(),
    })
  const browser = createBrowser({
    seat,
    stack,
    requests,
    state,
    // On a Mac, a separate program shows this icon and sends its link with the place in physical pixels.
    iconClicked({ x, y, width, height }) {
      const scale = surroundings.screen.primary().scaleFactor
      const [px, py, pw, ph] = [x, y, width, height].map((length) => Math.round(length * scale))
      events.emit('open-url', `${application.linkScheme}://tray/toggle?x=${px}&y=${py}&w=${pw}&h=${ph}`)
    },
    quit: application.facility.quit,
    setOnline: surroundings.setOnline,
    copied: (text) => linksAndClipboard.copied(text),
    keyPressed: (key, isDown) => keyboard?.tell(key, isDown),
  })
  const linksAndClipboard = createLinksAndClipboard({
    browser,
    notices,
    language: () => language(),
    isServed: () => server !== null,
    mayStartPrograms: ownsProcess,
  })

  async function listen(port = 0): Promise<string> {
    if (ownsProcess) quitOnSignals(application.facility)
    const built = join(application.facility.applicationFolder, 'dist')
    const served: ServedDesk = {
      pagesFolder: options.pagesFolder ?? join(built, 'page'),
      deskFolder: options.deskFolder ?? join(built, 'desk'),
      browser,
      state,
      pageServed: firstPage.resolve,
      catcherPage: (id) => stack.all().find((window) => window.id === id)?.options.catcherPage,
    }
    const before = ownsProcess && port === 0 ? rememberedPlace() : null
    const returned =
      before && (await serveDesk(served, before.port, before.nextSecret ?? secretText()).catch(() => null))
    // If another program has taken the old port, it could pass the open page's question on to us and so prove that it knows the
    // key. A new key at the new port prevents that.
    server = returned ?? (await serveDesk(served, port, secretText()))
    if (ownsProcess) {
      // Before anybody has the link, since Ombrel may quit right afterwards, and a key must not be used by two starts.
      rememberPlace(server.place)
      void firstPage.promise.then(forgetOldDrops)
    }
    keyboard ??= shareKeyboard(linksAndClipboard.paste)
    return linkTo(server.place)
  }

  return {
    application: application.facility,
    on: events.on,
    windows: { create: stack.create, all: stack.all },
    requests: requests.facility,
    screen: surroundings.screen,
    shortcuts: shortcuts.facility,
    open: linksAndClipboard.open,
    dialogs: dialogs.facility,
    notifications: { isSupported: () => true, show: notices.show },
    clipboard: linksAndClipboard.clipboard,
    pictures: createPictures(browser),
    keychain: keyFileKeychain,
    power: surroundings.power,
    fetchThrough,
    isTrustedForAccessibility: () => true,
    // On the desk, Ombrel runs from its sources, so there are no updates to look for.
    updates: {
      check: async () => {},
      quitAndInstall: application.facility.quit,
      on: updateReports.on,
    },
    seat,
    firstPage: firstPage.promise,
    speak(spoken) {
      language = spoken
    },
    sayAtEnd(told) {
      whatGoesOn = told
    },
    listen,
    close() {
      application.facility.releaseSingleInstanceLock()
      keyboard?.close()
      server?.close('quit')
    },
  }
}

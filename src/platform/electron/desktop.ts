/*
 * Implements the desktop interface on top of Electron. Loading the module attaches listeners to
 * Electron at once, and they pass the system's events into one event table, which callers
 * subscribe to through `on`. The exported object consists mostly of thin wrappers, while windows,
 * questions, updates and quitting come from the neighbouring modules. Callers handle
 * `DesktopWindow` objects: `windowOf` turns Electron's windows into these, and `nativeWindow`
 * finds the way back by id. No function here uses `this`, so they can be passed around freely.
 */
import { join } from 'node:path'
import {
  app,
  BrowserWindow,
  ClipboardItem,
  clipboard,
  desktopCapturer,
  dialog,
  globalShortcut,
  type IpcMainEvent,
  type IpcMainInvokeEvent,
  ipcMain,
  Notification,
  nativeImage,
  nativeTheme,
  net,
  type OpenDialogOptions,
  powerMonitor,
  powerSaveBlocker,
  safeStorage,
  screen,
  session,
  shell,
  systemPreferences,
} from 'electron'
import { keyFileKeychain } from '../desk/keychain.ts'
import type { AskingPage, Desktop, DesktopEvents, DesktopWindow } from '../desktop.ts'
import { createEventTable } from '../event-table.ts'
import { exit, relaunch } from './ending.ts'
import { lendText } from './lend-text.ts'
import { drawMenuBar } from './menus.ts'
import { PAGES_ADDRESS } from './pages.ts'
import { ask, isAsking, openParentWith, withdrawQuestions } from './questions.ts'
import { updates } from './updates.ts'
import { openWindow, windowOf } from './window.ts'

const events = createEventTable<DesktopEvents>()

/** Keeps the shown notifications in memory. Otherwise they are garbage-collected, and a click on them does nothing. */
const shownNotifications = new Set<Notification>()

// The listeners of the core decide first, and synchronously, because the outcome is read right
// after `emit`. If a question is open, this attempt is cancelled and a new one follows, so
// listeners hear `before-quit` twice.
app.on('before-quit', (event) => {
  events.emit('before-quit', {
    // A getter, so that a listener sees whether one before it has prevented the quit. A copied
    // value would stay false.
    get prevented() {
      return event.defaultPrevented
    },
    prevent: () => event.preventDefault(),
  })
  if (event.defaultPrevented || !isAsking()) return
  // A window can't close while it shows a question. So the open questions are withdrawn first, and then the application quits.
  event.preventDefault()
  // `setImmediate` moves the quit to a later turn, after the promise callbacks that wait for the
  // withdrawn answers.
  void withdrawQuestions().then(() => setImmediate(() => app.quit()))
})
app.on('will-quit', () => events.emit('will-quit'))
app.on('quit', (_event, exitCode) => events.emit('quit', exitCode))
// Electron expects `preventDefault` from an application that handles the link itself.
app.on('open-url', (event, url) => {
  event.preventDefault()
  events.emit('open-url', url)
})
app.on('second-instance', (_event, commandLine) => events.emit('second-instance', commandLine))
app.on('activate', () => events.emit('activate'))
// Merely listening to this event stops Electron from quitting with the last window, so the
// application runs on until something calls `quit`.
app.on('window-all-closed', () => events.emit('all-windows-closed'))
app.on('browser-window-focus', (_event, native) => {
  const window = windowOf(native)
  if (window) events.emit('window-focus', window)
})
nativeTheme.on('updated', () => events.emit('appearance-changed'))
powerMonitor.on('suspend', () => events.emit('suspend'))
powerMonitor.on('resume', () => events.emit('resume'))
powerMonitor.on('lock-screen', () => events.emit('screen-locked'))
powerMonitor.on('unlock-screen', () => events.emit('screen-unlocked'))

/**
 * On Electron's scale from 0 to 100. PNG pictures don't use it.
 */
const JPEG_QUALITY = 85

/**
 * Plain values such as `version` are read once, when the module loads. Whatever can change is a
 * function and is read at each call.
 */
export const electronDesktop: Desktop = {
  application: {
    version: app.getVersion(),
    isPackaged: app.isPackaged,
    resourcesFolder: process.resourcesPath,
    applicationFolder: app.getAppPath(),
    downloadsFolder: () => app.getPath('downloads'),
    executable: app.getPath('exe'),
    locale: () => app.getLocale(),
    isReady: () => app.isReady(),
    whenReady: () => app.whenReady(),
    // False means that another instance holds the lock. That instance then gets `second-instance`.
    takeSingleInstanceLock: () => app.requestSingleInstanceLock(),
    releaseSingleInstanceLock: () => app.releaseSingleInstanceLock(),
    isInApplicationsFolder: () => app.isInApplicationsFolder(),
    registerLinkScheme: (scheme) => void app.setAsDefaultProtocolClient(scheme),
    setDockIcon: (path) => app.dock?.setIcon(path),
    // Only macOS has a Dock. Elsewhere `app.dock` is undefined, so this gives null and the other
    // two do nothing.
    isDockIconVisible: () => app.dock?.isVisible() ?? null,
    showDockIcon: () => void app.dock?.show(),
    quit: () => app.quit(),
    exit,
    relaunch,
  },
  on: events.on,

  windows: {
    create: openWindow,
    all: () =>
      BrowserWindow.getAllWindows()
        .map(windowOf)
        .filter((window) => window !== null),
  },
  requests: {
    // The result of the handler, or of its promise, is the answer to the page. Electron throws if
    // a channel gets a second handler.
    handle: (channel, handler) =>
      ipcMain.handle(channel, (event, ...args: unknown[]) => handler(askingPage(event), args)),
    // The listener learns only which page has sent the message; any payload is dropped.
    onMessage: (channel, listener) => void ipcMain.on(channel, (event) => listener(askingPage(event))),
    // Covers only pages created after this call, so it must come before the first window. Frames
    // inside a page are guarded as well. Each further call adds a guard, and one refusal is
    // enough.
    guardNavigation(isAllowed) {
      app.on('web-contents-created', (_event, page) => {
        page.on('will-frame-navigate', (attempt) => {
          if (!isAllowed(attempt.url)) attempt.preventDefault()
        })
      })
    },
    pagesAddress: PAGES_ADDRESS,
  },

  screen: {
    primary: () => screen.getPrimaryDisplay(),
    all: () => screen.getAllDisplays(),
    nearest: (point) => screen.getDisplayNearestPoint(point),
    pointer: () => screen.getCursorScreenPoint(),
    isDark: () => nativeTheme.shouldUseDarkColors,
  },
  shortcuts: {
    // False if the keys couldn't be registered, for example because another application has them.
    register: (keys, action) => globalShortcut.register(keys, action),
    isRegistered: (keys) => globalShortcut.isRegistered(keys),
    unregister: (keys) => globalShortcut.unregister(keys),
    unregisterAll: () => globalShortcut.unregisterAll(),
    // The menu bar doesn't show them, but its other labels are in the same language.
    labelsChanged: drawMenuBar,
  },
  open: {
    link: (url) => shell.openExternal(url),
    // A failure doesn't reject: the promise resolves to an error text, which is empty on success.
    path: (path) => shell.openPath(path),
    reveal: (path) => shell.showItemInFolder(path),
  },
  dialogs: {
    ask,
    openParentWith,
    async openFiles({ title, filters, multiple, folders, mayCreateFolder, button, parent }) {
      const options: OpenDialogOptions = {
        title,
        // macOS shows no title on its file dialogs.
        message: title,
        filters,
        buttonLabel: button,
        properties: [
          folders ? 'openDirectory' : 'openFile',
          ...(multiple ? (['multiSelections'] as const) : []),
          ...(mayCreateFolder ? (['createDirectory'] as const) : []),
        ],
      }
      const owner = nativeWindow(parent)
      const answer = await (owner ? dialog.showOpenDialog(owner, options) : dialog.showOpenDialog(options))
      // Empty when the user cancels, whereas `saveFile` returns null then.
      return answer.filePaths
    },
    async saveFile({ title, name, folder = '', filters, parent }) {
      // Without a folder, `join` leaves just the name, so the dialog chooses where to start.
      const options = { title, defaultPath: join(folder, name), filters }
      const owner = nativeWindow(parent)
      const answer = await (owner ? dialog.showSaveDialog(owner, options) : dialog.showSaveDialog(options))
      return answer.canceled ? null : answer.filePath
    },
  },
  notifications: {
    isSupported: () => Notification.isSupported(),
    show({ title, body, onClick, onRefused }) {
      const notification = new Notification({ title, body })
      shownNotifications.add(notification)
      notification.on('click', () => onClick?.())
      notification.on('close', () => shownNotifications.delete(notification))
      notification.on('failed', (_event, error) => {
        console.warn('[notify] the system has refused a notification:', error)
        shownNotifications.delete(notification)
        onRefused?.()
      })
      notification.show()
    },
  },
  clipboard: {
    writeText: (text) => clipboard.writeText(text),
    readText: () => clipboard.readText(),
    lendText,
    read: async () => ({ text: await clipboard.readText(), image: await copiedImage() }),
    writeImage: (png) =>
      clipboard.write([new ClipboardItem({ 'image/png': new Blob([png], { type: 'image/png' }) })]),
  },
  pictures: {
    // The tiny screenshot counts as such a try. Its failure is ignored, since the status read
    // afterwards gives the answer.
    async mayTake(prompt) {
      // macOS lists only applications in its settings that have tried to take a picture.
      if (prompt) await screenshots({ width: 1, height: 1 }).catch(() => {})
      return systemPreferences.getMediaAccessStatus('screen') === 'granted'
    },
    // Electron has nothing with which the user could choose a part, so they get the whole display that they point at.
    async take() {
      // The size of a display is in points, but the thumbnail needs pixels: 1440 × 900 at a scale
      // of 2 becomes 2880 × 1800.
      const { id, size, scaleFactor } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint())
      // At a scale of 150 %, the result may not be a whole number, which Electron refuses.
      const inPixels = {
        width: Math.round(size.width * scaleFactor),
        height: Math.round(size.height * scaleFactor),
      }
      // `display_id` is a string and `id` a number, hence the conversion. Without a match the
      // result is null.
      const shown = (await screenshots(inPixels)).find((source) => source.display_id === String(id))
      return shown?.thumbnail.toPNG() ?? null
    },
    async scale(picture, maxWidth, type) {
      const whole = nativeImage.createFromBuffer(Buffer.from(picture))
      // Unreadable bytes give an empty image, not an error. Returning here also keeps a width of 0
      // out of the division below.
      if (whole.isEmpty()) return null
      // For a maximum of 320, 1600 × 900 becomes 320 × 180. A strip of 1000 × 1 would get a height
      // of 0.32, which rounds to 0 and is raised to 1.
      const { width, height } = whole.getSize()
      // Without a height, Electron would round that of a narrow strip to 0.
      const fitting = { width: maxWidth, height: Math.max(1, Math.round((height * maxWidth) / width)) }
      // A picture is never enlarged, and its height has no limit of its own. It is encoded anew
      // even if its size stays the same.
      const scaled = width > maxWidth ? whole.resize(fitting) : whole
      const bytes = type === 'image/png' ? scaled.toPNG() : scaled.toJPEG(JPEG_QUALITY)
      return `data:${type};base64,${bytes.toString('base64')}`
    },
  },
  keychain: {
    isAvailable: () => safeStorage.isEncryptionAvailable(),
    seal: (text) => safeStorage.encryptString(text),
    unseal(sealed) {
      try {
        // The system's keychain has to be tried first: it throws on bytes that it didn't seal, and
        // that leads to the key file.
        return safeStorage.decryptString(Buffer.from(sealed))
      } catch {
        // `npm start`, which can't reach the keychain, has a key of its own on the same machine.
        return keyFileKeychain.unseal(sealed)
      }
    },
  },
  power: {
    // Each call starts a blocker of its own, and the returned function ends just that one. The
    // display may still go to sleep.
    keepAwake() {
      const blocker = powerSaveBlocker.start('prevent-app-suspension')
      return () => void powerSaveBlocker.stop(blocker)
    },
    idleSeconds: () => powerMonitor.getSystemIdleTime(),
    isOnline: () => net.isOnline(),
  },
  async fetchThrough(proxy, url, init) {
    // Each proxy has its own session, which is forgotten when the application ends.
    const requests = session.fromPartition(`through ${proxy}`)
    const { protocol = '', host = '' } = URL.parse(proxy) ?? {}
    // Chromium has one name for both kinds of SOCKS 5, and always lets the proxy look up the host.
    const proxyRules = `${protocol.replace('socks5h', 'socks5')}//${host}`
    // Must be finished before the request starts, or the request could go out without the proxy.
    await requests.setProxy(proxy ? { mode: 'fixed_servers', proxyRules } : { mode: 'system' })
    return requests.fetch(url, init)
  },
  isTrustedForAccessibility: (prompt) => systemPreferences.isTrustedAccessibilityClient(prompt),
  updates,
}

/**
 * The size is an upper bound: Electron keeps the proportions of each screen within it.
 */
function screenshots(thumbnailSize: { width: number; height: number }) {
  return desktopCapturer.getSources({ types: ['screen'], thumbnailSize })
}

/**
 * Null if the clipboard holds no PNG, which is the only type looked for.
 */
async function copiedImage(): Promise<Uint8Array | null> {
  const copied = await clipboard.read()
  const item = copied.find(({ types }) => types.includes('image/png'))
  return item ? (item.getType('image/png') as Promise<Blob>).then((blob) => blob.bytes()) : null
}

/**
 * Also null if the window has been closed in the meantime. The file dialogs then open without an
 * owner.
 */
function nativeWindow(window: DesktopWindow | null | undefined): BrowserWindow | null {
  return window ? BrowserWindow.fromId(window.id) : null
}

/**
 * The address is empty if the frame has already gone. A handler may answer much later, so `send`
 * checks again that the page still exists.
 */
function askingPage({ sender, senderFrame }: IpcMainEvent | IpcMainInvokeEvent): AskingPage {
  return {
    url: senderFrame?.url ?? '',
    window: windowOf(BrowserWindow.fromWebContents(sender)),
    send(channel, ...payload) {
      if (!sender.isDestroyed()) sender.send(channel, ...payload)
    },
  }
}

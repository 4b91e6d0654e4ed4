// The stand-ins for the modules of Electron that give access to the machine, such as `screen`, `globalShortcut` and `shell`.

import { EventEmitter } from 'node:events'
import type {
  AutoUpdater,
  Display,
  GlobalShortcut,
  NativeTheme,
  Net,
  PowerMonitor,
  PowerSaveBlocker,
  SafeStorage,
  Screen,
  Session,
  Shell,
  SystemPreferences,
} from 'electron'
import { app, mustBeReady } from './application.ts'
import { hear, mac } from './connection.ts'
import { createEvent, withEvents } from './events.ts'
import { check, complete, isBoolean, isInteger, isText } from './strict.ts'
import { BrowserWindow } from './windows.ts'

/**
 * The work area leaves 25 free at the top and 70 at the bottom, as 900 - 25 - 805 = 70.
 */
const display = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1440, height: 900 },
  workArea: { x: 0, y: 25, width: 1440, height: 805 },
  size: { width: 1440, height: 900 },
  scaleFactor: 2,
} as Display

export const screen = complete(
  'screen',
  withEvents({
    getPrimaryDisplay: () => displays()[0]!,
    getAllDisplays: () => displays(),
    getDisplayNearestPoint({ x, y }) {
      // Fractions such as 12.5 are refused, so callers have to round first.
      check(isInteger(x) && isInteger(y), `screen.getDisplayNearestPoint: conversion failure from ${x}, ${y}`)
      return displays()[0]!
    },
    getCursorScreenPoint() {
      mustBeReady('screen')
      return { x: 500, y: 400 }
    },
  } satisfies Partial<Screen>),
)

/**
 * The getters for displays all come through here, so none of them works before the app is ready.
 */
function displays(): Display[] {
  mustBeReady('screen')
  return [display]
}

const MODIFIERS =
  /^(?:Command|Cmd|Control|Ctrl|CommandOrControl|CmdOrCtrl|Alt|Option|AltGr|Shift|Super|Meta)$/
const KEY = /^(?:[A-Z0-9]|F\d+|Space|Tab|Enter|Return|Escape|Esc|Up|Down|Left|Right|Backspace|Delete)$/
const shortcuts = new Map<string, () => void>()

/**
 * The last name must be a key and the ones before it modifiers. "Cmd+Shift+K" passes, "Shift+Cmd"
 * fails because it ends in a modifier, and "F5" passes alone because `every` is true for an empty
 * list.
 */
function checkKeys(keys: string): void {
  mustBeReady('globalShortcut')
  const names = keys.split('+')
  const isRight = KEY.test(names.pop()!) && names.every((name) => MODIFIERS.test(name))
  check(isRight, `globalShortcut: ${keys} are no keys`)
}

export const globalShortcut = complete('globalShortcut', {
  register(keys, action) {
    checkKeys(keys)
    // The first action stays registered when the same keys are registered again.
    if (shortcuts.has(keys)) return false
    shortcuts.set(keys, action)
    return true
  },
  isRegistered(keys) {
    checkKeys(keys)
    return shortcuts.has(keys)
  },
  unregister(keys) {
    checkKeys(keys)
    shortcuts.delete(keys)
  },
  unregisterAll() {
    mustBeReady('globalShortcut')
    shortcuts.clear()
  },
} satisfies Partial<GlobalShortcut>)

const notifications: Notification[] = []
/**
 * Once `refuseNotifications` has set this, it stays set for the life of the process.
 */
let refusesNotifications = false

export class Notification extends EventEmitter {
  readonly title: string

  static isSupported(): boolean {
    return true
  }

  constructor({ title, body }: { title: string; body: string }) {
    super()
    mustBeReady('Notification')
    check(isText(title) && isText(body), `Notification: ${title}, ${body}`)
    this.title = title
  }

  show(): void {
    if (refusesNotifications) {
      // The failure comes in a later turn, so a listener that is added right after `show` still
      // hears it.
      setImmediate(() =>
        this.emit('failed', createEvent(), 'Notifications are not allowed for this application'),
      )
      return
    }
    // Kept so that `clickNotification` can find it by its title. Refused notifications never get
    // here.
    notifications.push(this)
    void mac('note', `Notification ${this.title}`)
  }
}

export const nativeTheme = complete(
  'nativeTheme',
  withEvents({ shouldUseDarkColors: false } satisfies Partial<NativeTheme>),
)

export const net = complete('net', { isOnline: () => true } satisfies Partial<Net>)

export const powerMonitor = complete(
  'powerMonitor',
  withEvents({
    getSystemIdleTime() {
      mustBeReady('powerMonitor')
      return 3
    },
  } satisfies Partial<PowerMonitor>),
)

const blockers = new Set<number>()

export const powerSaveBlocker = complete('powerSaveBlocker', {
  start(type) {
    check(type === 'prevent-app-suspension' || type === 'prevent-display-sleep', `powerSaveBlocker: ${type}`)
    const id = blockers.size
    blockers.add(id)
    return id
  },
  stop(id) {
    // Stopping the same blocker twice in a row fails here, as the first stop has removed its id.
    check(blockers.has(id), `powerSaveBlocker.stop: there is no blocker ${id}`)
    return blockers.delete(id)
  },
} satisfies Partial<PowerSaveBlocker>)

/**
 * Flipping all bits twice gives the original byte, as 0x41 becomes 0xbe and then 0x41 again. One
 * function therefore serves both directions.
 */
const flipped = (bytes: Buffer) => Buffer.from(bytes.map((byte) => byte ^ 0xff))

const SEALED = Buffer.from('v10')

export const safeStorage = complete('safeStorage', {
  isEncryptionAvailable: () => true,
  encryptString(text) {
    mustBeReady('safeStorage')
    check(isText(text), 'safeStorage.encryptString: no text')
    return Buffer.concat([SEALED, flipped(Buffer.from(text))])
  },
  decryptString(sealed) {
    mustBeReady('safeStorage')
    check(Buffer.isBuffer(sealed), 'safeStorage.decryptString: no buffer')
    // The prefix tells sealed bytes from others, so plain text that was never sealed throws
    // instead of coming back garbled.
    if (!sealed.subarray(0, SEALED.length).equals(SEALED)) throw new Error('The text was not encrypted here.')
    return flipped(sealed.subarray(SEALED.length)).toString()
  },
} satisfies Partial<SafeStorage>)

export const shell = complete('shell', {
  async openExternal(url) {
    check(URL.canParse(url), `shell.openExternal: ${url}`)
    // Awaited, unlike the notes below: if the Mac has a browser, a web link resolves only after
    // its page has loaded.
    await mac('openLink', url)
  },
  async openPath(path) {
    check(isText(path), `shell.openPath: ${path}`)
    void mac('note', `shell.openPath ${path}`)
    return ''
  },
  showItemInFolder(path) {
    check(isText(path), `shell.showItemInFolder: ${path}`)
    void mac('note', `shell.showItemInFolder ${path}`)
  },
} satisfies Partial<Shell>)

export const systemPreferences = complete('systemPreferences', {
  getMediaAccessStatus(type) {
    check(['microphone', 'camera', 'screen'].includes(type), `getMediaAccessStatus: ${type}`)
    return 'granted'
  },
  isTrustedAccessibilityClient(prompts) {
    check(isBoolean(prompts), `isTrustedAccessibilityClient: ${prompts}`)
    return true
  },
} satisfies Partial<SystemPreferences>)

let feed = ''
let isDownloaded = false

export const autoUpdater = complete(
  'autoUpdater',
  withEvents({
    setFeedURL({ url }) {
      check(URL.canParse(url), `autoUpdater.setFeedURL: ${url}`)
      feed = url
    },
    checkForUpdates() {
      check(feed, 'autoUpdater.checkForUpdates: the feed is not set')
      void mac('note', `autoUpdater.checkForUpdates ${feed}`)
    },
    quitAndInstall() {
      check(isDownloaded, "No update available, can't quit and install")
      // Listeners hear of the update before any window is asked to close, so they can still change
      // how their windows react. The quit follows in a later turn.
      autoUpdater.emit('before-quit-for-update')
      for (const window of BrowserWindow.getAllWindows()) window.close()
      setImmediate(app.quit)
    },
  } satisfies Partial<AutoUpdater>),
)
// Registered while the module loads, before the application can add its own listeners. Those run
// afterwards and can call `quitAndInstall` at once.
autoUpdater.on('update-downloaded', () => {
  isDownloaded = true
})

const sources = { autoUpdater, nativeTheme, powerMonitor }

// What the test can trigger from outside, through the connection to the Mac.
hear({
  press(keys) {
    // The text must equal the registered one: "Cmd+K" doesn't find "Command+K". The answer tells
    // whether there was an action.
    const action = shortcuts.get(keys)
    action?.()
    return action !== undefined
  },
  happens(source, event, ...details) {
    // Listeners of `app` get an event object before the details, while those of the other sources
    // get the details alone.
    if (source === 'app') app.emit(event, createEvent(), ...details)
    else sources[source].emit(event, ...details)
  },
  clickNotification: (title) =>
    notifications.findLast((notification) => notification.title === title)?.emit('click', createEvent()) ??
    false,
  refuseNotifications() {
    refusesNotifications = true
  },
  setDark(isDark) {
    // The value changes before "updated" is emitted, so listeners that read it see the new one.
    Object.assign(nativeTheme, { shouldUseDarkColors: isDark })
    nativeTheme.emit('updated')
  },
})

export const session = {
  /** The sessions here have no proxy, but only accept one that Chromium knows. */
  fromPartition(name: string) {
    mustBeReady('session')
    check(isText(name), 'session.fromPartition takes a text')
    return complete('session', {
      async setProxy({ mode, proxyRules }) {
        const isKnown = /^(?:https?|socks[45]):\/\//.test(proxyRules ?? '')
        check(
          mode === 'system' || (mode === 'fixed_servers' && isKnown),
          `No such proxy: ${mode} ${proxyRules}`,
        )
      },
      fetch: (url, init) => fetch(url as string, init),
    } satisfies Partial<Session>)
  },
}

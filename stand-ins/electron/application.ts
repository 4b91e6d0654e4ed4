// The stand-in for Electron's `app`: how the application starts, quits and restarts.

import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { App, Dock } from 'electron'
import packageJson from '../../package.json' with { type: 'json' }
import { mac } from './connection.ts'
import { createEvent, withEvents } from './events.ts'
import { check, complete, isInteger, isText } from './strict.ts'

/** What `app` needs from the windows when the application quits. */
interface Closing {
  left(): number
  closeAll(): void
  destroyAll(): void
}

const ROOT = join(import.meta.dirname, '..', '..')
const PROGRAM = join(import.meta.dirname, 'electron')
const READY_MS = 50

let isReady = false
let isQuitting = false
let isExiting = false
let hasLock = false
let closing: Closing

export function mustBeReady(what: string): void {
  check(isReady, `${what} cannot be used before the app is ready`)
}

export function closesWith(windows: Closing): void {
  closing = windows
}

const dock = {
  setIcon: (image) => check(isText(image), 'dock.setIcon: no path'),
  isVisible: () => true,
  show: async () => {},
} satisfies Partial<Dock>

export const app = complete(
  'app',
  withEvents({
    name: packageJson.productName,
    isPackaged: false,
    dock: complete('app.dock', dock) as Dock,
    getVersion: () => packageJson.version,
    getAppPath: () => ROOT,
    getPath(name) {
      if (name === 'downloads') return join(homedir(), 'Downloads')
      check(name === 'exe', `The stand-in for Electron doesn't know app.getPath('${name}')`)
      return PROGRAM
    },
    getLocale() {
      mustBeReady('app.getLocale')
      return 'en-US'
    },
    isReady: () => isReady,
    whenReady: () =>
      isReady ? Promise.resolve() : new Promise<void>((resolve) => app.once('ready', () => resolve())),
    isInApplicationsFolder: () => false,
    setAboutPanelOptions: (options) =>
      check(Object.values(options).every(isText), 'app.setAboutPanelOptions takes texts'),
    setAsDefaultProtocolClient(protocol) {
      check(isText(protocol) && !protocol.includes(':'), `app.setAsDefaultProtocolClient: ${protocol}`)
      // macOS only accepts schemes that are listed in an installed application, so this fails.
      return false
    },
    requestSingleInstanceLock,
    releaseSingleInstanceLock,
    quit,
    exit(exitCode = 0) {
      check(isInteger(exitCode), `app.exit: ${exitCode}`)
      isExiting = true
      closing.destroyAll()
      end(exitCode)
    },
    // The restart is only recorded. A real one would leave a process behind after the test.
    relaunch: () => void mac('note', 'app.relaunch'),
  } satisfies Partial<App>),
)

/** Emits "ready" after a moment. In Electron, this is never before the application's own script has run to its end. */
export function becomeReady(): void {
  setTimeout(() => {
    isReady = true
    app.emit('ready', createEvent(), {})
  }, READY_MS)
}

function quit(): void {
  if (isQuitting) return
  const attempt = createEvent()
  app.emit('before-quit', attempt)
  if (attempt.defaultPrevented) return
  isQuitting = true
  if (closing.left() === 0) leave()
  else closing.closeAll()
}

/** Call this when a window refuses to close, so that the application doesn't quit. */
export function stopQuitting(): void {
  isQuitting = false
}

export function lastWindowClosed(): void {
  if (isExiting) return
  if (isQuitting) leave()
  else if (!app.emit('window-all-closed')) quit()
}

function leave(): void {
  const attempt = createEvent()
  app.emit('will-quit', attempt)
  if (attempt.defaultPrevented) isQuitting = false
  else end(0)
}

function end(exitCode: number): void {
  app.emit('quit', createEvent(), exitCode)
  releaseSingleInstanceLock()
  process.exit(exitCode)
}

/** The lock is in the home folder, so that one instance can run for each home folder. */
const lockFile = () =>
  join(homedir(), 'Library', 'Application Support', packageJson.productName, 'SingletonLock')

function requestSingleInstanceLock(): boolean {
  if (hasLock) return true
  const holder = lockHolder()
  if (holder) {
    void mac('passOn', holder, process.argv)
    return false
  }
  mkdirSync(join(lockFile(), '..'), { recursive: true })
  writeFileSync(lockFile(), String(process.pid))
  hasLock = true
  return true
}

function releaseSingleInstanceLock(): void {
  if (hasLock) rmSync(lockFile(), { force: true })
  hasLock = false
}

/** The process that has the lock; null if it is not running any more. */
function lockHolder(): number | null {
  try {
    const holder = Number(readFileSync(lockFile(), 'utf8'))
    process.kill(holder, 0)
    return holder
  } catch {
    return null
  }
}

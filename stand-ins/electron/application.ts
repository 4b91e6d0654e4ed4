// `app`: how the application begins, ends and begins again.

import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { App, Dock } from 'electron'
import packageJson from '../../package.json' with { type: 'json' }
import { hear, mac } from './connection.ts'
import { createEvent, withEvents } from './events.ts'
import { check, complete, isInteger, isText } from './strict.ts'

/** Windows that are still open while the application quits, and how to ask one of them to close. */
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
    isPackaged: false,
    dock: complete('app.dock', dock) as Dock,
    getVersion: () => packageJson.version,
    getAppPath: () => ROOT,
    getPath(name) {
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
    setAsDefaultProtocolClient(protocol) {
      check(isText(protocol) && !protocol.includes(':'), `app.setAsDefaultProtocolClient: ${protocol}`)
      // Only a build has its schemes written down, as macOS wants it.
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
    // The Mac hears of it, and starts nothing: a process that nobody looks after would outlive the test.
    relaunch: () => void mac('note', 'app.relaunch'),
  } satisfies Partial<App>),
)

/** Never before the application's own script has run to its end. */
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

/** A window was kept open, and the application with it. */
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

/** The folder of the user's data has it, so that each home folder has an Ombrel of its own. */
const lockFile = () => join(homedir(), 'Library', 'Application Support', packageJson.name, 'SingletonLock')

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

/** The process that has the lock, unless it died with it. */
function lockHolder(): number | null {
  try {
    const holder = Number(readFileSync(lockFile(), 'utf8'))
    process.kill(holder, 0)
    return holder
  } catch {
    return null
  }
}

hear({ quit })

// The desk's `application` facility: only one instance runs, and it can quit and start again.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import type { Desktop, DesktopEvents, QuitAttempt } from '../desktop.ts'
import type { EventTable } from '../event-table.ts'
import { createInstanceLock } from './instance-lock.ts'
import type { Seat } from './seat.ts'
import type { DeskWindow } from './windows.ts'

export interface ApplicationOptions {
  version?: string
  isPackaged?: boolean
  resourcesFolder?: string
  locale?: string
  /** The process belongs to the application: quitting ends it, and files are opened in other programs. Not set in tests. */
  ownsProcess?: boolean
}

export interface Application {
  readonly facility: Desktop['application']
  readonly linkScheme: string
  /** True while the windows are closed because the application quits. */
  readonly isQuitting: boolean
  ending: Seat['ending']
}

interface Belongings {
  events: EventTable<DesktopEvents>
  windows(): DeskWindow[]
  /** Closes the connection, and tells the browser whether the application will be back. */
  closeServer(reason: 'quit' | 'restart'): void
}

export function createApplication(options: ApplicationOptions, belongings: Belongings): Application {
  const { events, windows, closeServer } = belongings
  const { ownsProcess = false } = options
  const applicationFolder = process.cwd()
  const lock = createInstanceLock((commandLine) => events.emit('second-instance', commandLine))
  let linkScheme = 'ombrel'
  let isQuitting = false
  let startsAgain = false
  let ending: ReturnType<Seat['ending']> = null

  function end(exitCode: number): void {
    lock.release()
    closeServer(startsAgain ? 'restart' : 'quit')
    ending = { exitCode, startsAgain }
    if (!ownsProcess) return
    if (startsAgain) startAgain()
    process.exit(exitCode)
  }

  function quit(): void {
    if (isRefused()) return
    isQuitting = true
    for (const window of windows()) window.close()
    isQuitting = false
    if (windows().length > 0) return
    events.emit('will-quit')
    events.emit('quit', 0)
    end(0)
  }

  function isRefused(): boolean {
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
    return prevented
  }

  /** Takes the lock. If the data folder can't be written, ends with a line in the terminal, since there is no window yet. */
  function lockOrEnd(): boolean {
    try {
      return lock.take()
    } catch (error) {
      console.error(`Ombrel can't start, because it can't write to its data folder: ${errMsg(error)}`)
      process.exit(1)
    }
  }

  return {
    facility: {
      version: options.version ?? '0.0.0',
      isPackaged: options.isPackaged ?? false,
      resourcesFolder: options.resourcesFolder ?? join(applicationFolder, 'resources'),
      applicationFolder,
      downloadsFolder: () => join(homedir(), 'Downloads'),
      executable: process.execPath,
      // The first date format of a process would take 12 ms, and the first window waits for the language.
      locale: () => options.locale ?? navigator.language,
      isReady: () => true,
      whenReady: async () => {},
      takeSingleInstanceLock: () => (ownsProcess ? lockOrEnd() : lock.take()),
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
        startsAgain = true
      },
    },
    get linkScheme() {
      return linkScheme
    },
    get isQuitting() {
      return isQuitting
    },
    ending: () => ending,
  }
}

/**
 * Replaces this process with a new run of the same command line. It keeps its id, so a terminal or `npm` still waits
 * for it.
 */
function startAgain(): never {
  const commandLine = [...process.execArgv, ...process.argv.slice(1)]
  if (process.platform !== 'win32') {
    // `execve` doesn't emit "exit", but the listeners that tidy up at the end of the process need it.
    process.emit('exit', 0)
    process.execve!(process.execPath, [process.execPath, ...commandLine])
  }
  // Only Windows needs this module, so it isn't loaded at each start.
  const { spawn } = process.getBuiltinModule('node:child_process')
  spawn(process.execPath, commandLine, { stdio: 'inherit', detached: true }).unref()
  process.exit(0)
}

// The desk's `application` facility: only one instance runs, and it can quit and start again.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import type { Desktop, DesktopEvents, QuitAttempt } from '../desktop.ts'
import type { EventTable } from '../event-table.ts'
import type { DeskOptions } from './desk.ts'
import { createInstanceLock } from './instance-lock.ts'
import type { Seat } from './seat.ts'
import { startAgain } from './start-again.ts'
import type { DeskWindow } from './windows.ts'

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

export function createApplication(options: DeskOptions, belongings: Belongings): Application {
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

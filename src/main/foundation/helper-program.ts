import { type ChildProcessByStdio, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { desktop } from '../../platform/desktop.ts'
import { errMsg } from '../../shared/text.ts'

export type HelperProcess = ChildProcessByStdio<Writable, Readable, null>

/**
 * Returns the path of a helper program, one of the small native programs that belong to Ombrel. An installed build
 * contains them; when Ombrel runs from its sources, they may lie in one of several folders.
 */
export function findHelperProgram(name: string): string | undefined {
  const { isPackaged, resourcesFolder, applicationFolder } = desktop.application
  // An installed build runs only its own helpers, since they share the permissions that the user has given to Ombrel.
  const chosen = isPackaged ? undefined : process.env.OMBREL_RESOURCES
  return [
    chosen || resourcesFolder,
    join(process.cwd(), 'resources'),
    join(applicationFolder, 'resources'),
    join(import.meta.dirname, '..', '..', 'resources'),
    join(import.meta.dirname, '..', 'resources'),
  ]
    .map((folder) => resolve(folder, name))
    .find((path) => existsSync(path))
}

/**
 * Starts a helper program that exchanges lines of text with the core. Returns null when the system refuses to start it,
 * for example because it was built for another processor. Later failures are events of the process.
 */
export function startHelperProgram(path: string): HelperProcess | null {
  try {
    const helper = spawn(path, [], { stdio: ['pipe', 'pipe', 'ignore'] })
    // Without a listener, an error would end the core. If the system can't open more files, the helper has no streams
    // and the next line throws.
    helper.on('error', () => {})
    // Writing to a helper that has ended is an error as well. The core learns of the end by another event.
    helper.stdin.on('error', () => {})
    helper.stdout.setEncoding('utf8')
    return helper
  } catch (error) {
    console.warn(`[helpers] ${path} can't be started: ${errMsg(error)}`)
    return null
  }
}

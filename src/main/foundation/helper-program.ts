import { type ChildProcessByStdio, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { desktop } from '../../platform/desktop.ts'
import { errMsg } from '../../shared/text.ts'

export type HelperProcess = ChildProcessByStdio<Writable, Readable, null>

/** A small program of ours that works beside the core. An installed build carries it, sources may have it near. */
export function findHelperProgram(name: string): string | undefined {
  const { isPackaged, resourcesFolder, applicationFolder } = desktop.application
  // An installed build runs its own helpers only: they share what the user has allowed it.
  const chosen = isPackaged ? undefined : process.env.OMBREL_RESOURCES
  return [
    chosen || resourcesFolder,
    join(process.cwd(), 'resources'),
    join(applicationFolder, 'resources'),
    join(import.meta.dirname, '..', '..', 'resources'),
    join(import.meta.dirname, '..', 'resources'),
  ]
    .map((folder) => join(folder, name))
    .find((path) => existsSync(path))
}

/**
 * Starts a helper that runs beside the core and is spoken to line by line. Null when the system refuses it at once, as it
 * does with a program for another processor; other failures are events of the process.
 */
export function startHelperProgram(path: string): HelperProcess | null {
  try {
    const helper = spawn(path, [], { stdio: ['pipe', 'pipe', 'ignore'] })
    // Without a listener it would end the core. Where no more files can be opened, the helper has no streams either.
    helper.on('error', () => {})
    // One that ends takes no orders any more; that it has ended is an event of its own.
    helper.stdin.on('error', () => {})
    helper.stdout.setEncoding('utf8')
    return helper
  } catch (error) {
    console.warn(`[helpers] ${path} can't be started: ${errMsg(error)}`)
    return null
  }
}

// The folders in which programs are looked for. An application that was started from the Dock doesn't know the user's
// search path, so a login shell is asked for it.

import { execFile } from 'node:child_process'
import { dirname } from 'node:path'
import { promisify } from 'node:util'

const LOGIN_SHELL = '/bin/zsh'
const SHELL_LIMIT_MS = 5000

let loginPath = ''
let firstLook: Promise<void> | undefined

/** Returns the search path for programs that Ombrel starts for the user. */
export async function spawnPath(): Promise<string> {
  firstLook ??= refreshLoginPath()
  await firstLook
  return searchPath(loginPath)
}

/** Returns the search path for a program that may need others installed in its own folder. */
export function pathBeside(executable: string): string {
  return searchPath(dirname(executable), loginPath)
}

/** Asks the login shell again, since the user may have installed something. */
export async function refreshLoginPath(): Promise<void> {
  const path = await askLoginShell('printf %s "$PATH"')
  if (path.includes('/')) loginPath = path
}

/**
 * Returns what a command prints in a login shell; an empty text when it fails, takes too long or there is no such
 * shell.
 */
export async function askLoginShell(command: string): Promise<string> {
  try {
    const limits = { timeout: SHELL_LIMIT_MS, killSignal: 'SIGKILL' } as const
    const { stdout } = await promisify(execFile)(LOGIN_SHELL, ['-lc', command], limits)
    return stdout.trim()
  } catch {
    return ''
  }
}

function searchPath(...first: string[]): string {
  const folders = [...first, process.env.PATH ?? ''].join(':').split(':').filter(Boolean)
  return [...new Set(folders)].filter((folder) => !isFromNpm(folder)).join(':')
}

/**
 * `npm start` puts the tools of Ombrel's own project in front of the user's, its Node among them. In the projects of the user, other
 * programs would then run with these.
 */
function isFromNpm(folder: string): boolean {
  const [, project] = /^(.*)\/node_modules\/\.bin\/?$/.exec(folder) ?? []
  const isOurs = project !== undefined && `${import.meta.dirname}/`.startsWith(`${project}/`)
  return isOurs || /\/node-gyp-bin\/?$/.test(folder)
}

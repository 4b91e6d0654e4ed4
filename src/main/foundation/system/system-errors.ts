// Turns errors of the system, such as "EACCES: permission denied, mkdir '/Users/ann/…'", into sentences for the user.

import { errMsg } from '../../../shared/text.ts'
import { dataPath } from '../data-folder.ts'

const CHANGING = /^(?:mkdir|write|rename|copyfile|symlink|chmod|f?truncate|unlink|rm|rmdir)$/
const READING = /^(?:open|read|l?stat|scandir|readlink|realpath)$/

/** Returns what a page shows about a failure. An error that was written for the user keeps its message. */
export function reasonForUser(error: unknown): string {
  const { code = '', syscall = '' } = (error ?? {}) as NodeJS.ErrnoException
  const isChanging = CHANGING.test(syscall)
  if (!isChanging && !READING.test(syscall)) return errMsg(error)
  if (code === 'ENOENT') return "That file isn't there any more."
  if (isChanging || isRefusedWrite(error)) return whyNotSaved(error)
  return code === 'EACCES' || code === 'EPERM'
    ? "Ombrel isn't allowed to open that file — check its permissions, then try again."
    : "That file can't be opened — try again."
}

/** Returns whether a disk is full or can't be written to. Reading never fails with these errors. */
export function isRefusedWrite(error: unknown): boolean {
  const { code = '', syscall } = (error ?? {}) as NodeJS.ErrnoException
  return syscall !== undefined && ['ENOSPC', 'EDQUOT', 'EROFS'].includes(code)
}

/** Returns an error that tells the user why a file was not written, and logs what the system said. */
export function notSaved(path: string, error: unknown): Error {
  console.warn(`[files] ${path} can't be written:`, error)
  return new Error(whyNotSaved(error), { cause: error })
}

function whyNotSaved(error: unknown): string {
  const { code = '', path = '', syscall = '' } = error as NodeJS.ErrnoException
  const failure = /^(?:unlink|rm|rmdir)$/.test(syscall) ? "Couldn't delete that" : "Couldn't save that"
  switch (code) {
    case 'ENOSPC':
    case 'EDQUOT':
      return `${failure} — the disk is full. Free some space, then try again.`
    case 'EACCES':
    case 'EPERM':
    case 'EROFS': {
      const folder = !path || path.startsWith(dataPath()) ? 'its data folder' : 'that folder'
      return `${failure} — Ombrel isn't allowed to write to ${folder}. Check its permissions, then try again.`
    }
    default:
      return `${failure} — Ombrel's data folder can't be written to. Quit and reopen Ombrel, then try again.`
  }
}

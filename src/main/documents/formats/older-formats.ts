// Files in the formats of older word processors, such as ".doc" and ".rtf", are read by a program of macOS.

import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const TEXTUTIL = '/usr/bin/textutil'
const LIMITS = { maxBuffer: 64 * 2 ** 20, timeout: 120_000, killSignal: 'SIGKILL' } as const

/** Returns the text of a file. Throws an error whose message can be a part of a sentence for the user. */
export async function textutilToText(path: string): Promise<string> {
  const args = ['-convert', 'txt', '-stdout', '-encoding', 'UTF-8', path]
  try {
    const { stdout } = await promisify(execFile)(TEXTUTIL, args, LIMITS)
    return stdout.trim()
  } catch (error) {
    // The message of the original error contains the whole command, which means nothing to the user.
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    throw new Error(isMissing ? 'only macOS reads this format' : 'macOS can make nothing of it', {
      cause: error,
    })
  }
}

import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const TEXTUTIL = '/usr/bin/textutil'
const LIMITS = { maxBuffer: 64 * 2 ** 20, timeout: 120_000, killSignal: 'SIGKILL' } as const

/** macOS itself reads what word processors wrote before Word's present format. */
export async function textutilToText(path: string): Promise<string> {
  const args = ['-convert', 'txt', '-stdout', '-encoding', 'UTF-8', path]
  try {
    const { stdout } = await promisify(execFile)(TEXTUTIL, args, LIMITS)
    return stdout.trim()
  } catch (error) {
    // The error's own text is a command line.
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    throw new Error(isMissing ? 'only macOS reads this format' : 'macOS makes nothing of it', {
      cause: error,
    })
  }
}

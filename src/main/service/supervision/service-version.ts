import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { desktop } from '../../../platform/desktop.ts'

const VERSION_TIMEOUT_MS = 5000

/** Returns the version of the local service that this build contains. */
export async function bundledServiceVersion(resources: string): Promise<string> {
  const stamp = readStamp(join(resources, 'bin', 'VERSION'))?.replace(/^v/, '')
  return stamp || (await execVersion(join(resources, 'bin', 'ombrel-daemon'))) || desktop.application.version
}

/** Returns the version that an executable reports; null when it can't. */
export async function execVersion(executable: string): Promise<string | null> {
  try {
    const limit = { timeout: VERSION_TIMEOUT_MS, killSignal: 'SIGKILL' } as const
    const { stdout } = await promisify(execFile)(executable, ['--version'], limit)
    return /\d+\.\d+\.\d+[A-Za-z0-9.-]*/.exec(stdout)?.[0] ?? null
  } catch {
    return null
  }
}

/** Returns the text of a small file that contains a version; null when it is empty or missing. */
export function readStamp(path: string): string | null {
  try {
    return readFileSync(path, 'utf8').trim() || null
  } catch {
    return null
  }
}

import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { desktop } from '../../../platform/desktop.ts'

const VERSION_TIMEOUT_MS = 5000

/** The version of the backend that this build carries. */
export async function bundledBackendVersion(resDir: string): Promise<string> {
  const stamp = readStamp(join(resDir, 'bin', 'VERSION'))?.replace(/^v/, '')
  return stamp || (await execVersion(join(resDir, 'bin', 'ombrel-daemon'))) || desktop.application.version
}

/** The version that an executable reports; null when it can't. */
export async function execVersion(executable: string): Promise<string | null> {
  try {
    const limit = { timeout: VERSION_TIMEOUT_MS, killSignal: 'SIGKILL' } as const
    const { stdout } = await promisify(execFile)(executable, ['--version'], limit)
    return /\d+\.\d+\.\d+[A-Za-z0-9.-]*/.exec(stdout)?.[0] ?? null
  } catch {
    return null
  }
}

/** The text of a small file that names a version; null when it is empty or missing. */
export function readStamp(path: string): string | null {
  try {
    return readFileSync(path, 'utf8').trim() || null
  } catch {
    return null
  }
}

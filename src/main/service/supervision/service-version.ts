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

/**
 * Returns −1 when `a` is the older version, 1 when it is the newer one, and 0 when both are equal. A pre-release comes
 * before its release.
 */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [parse(a), parse(b)]
  for (const place of [0, 1, 2]) {
    const difference = (left.numbers[place] ?? 0) - (right.numbers[place] ?? 0)
    if (difference !== 0) return difference < 0 ? -1 : 1
  }
  if (left.preRelease === right.preRelease) return 0
  if (!left.preRelease) return 1
  if (!right.preRelease) return -1
  return left.preRelease < right.preRelease ? -1 : 1
}

function parse(version: string): { numbers: number[]; preRelease: string } {
  const [core = '', ...rest] = version.replace(/^v/, '').split('-')
  return {
    numbers: core.split('.').map((piece) => Number.parseInt(piece, 10) || 0),
    preRelease: rest.join('-'),
  }
}

import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'

/** A path in Ombrel's data folder. */
export function inData(...parts: string[]): string {
  return join(homedir(), '.ombrel', ...parts)
}

/** The path of a file that only the stand-ins use. All others are also written by the real programs. */
export function inStandIn(name: string): string {
  return inData('stand-in', name)
}

export function readJson<T>(file: string): T | null {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}

/** Writes a file in one step, since the application may read it at any moment. */
export function writeWhole(file: string, text: string, mode = 0o644): void {
  mkdirSync(dirname(file), { recursive: true })
  const half = `${file}.${process.pid}.new`
  try {
    writeFileSync(half, text, { mode })
    renameSync(half, file)
  } finally {
    rmSync(half, { force: true })
  }
}

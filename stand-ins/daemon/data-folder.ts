import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'

export function inData(...parts: string[]): string {
  return join(homedir(), '.ombrel', ...parts)
}

/** What only the stand-ins know, beside the files that the real programs write as well. */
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

/** Whole or not at all: the application may read the file at any moment. */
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

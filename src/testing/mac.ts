import { chmodSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach } from 'vitest'

/** Makes the core believe that it runs on macOS. */
export function useMac(): void {
  const before = process.platform
  beforeEach(() => void Object.defineProperty(process, 'platform', { value: 'darwin' }))
  afterEach(() => void Object.defineProperty(process, 'platform', { value: before }))
}

/** Writes a shell script that replaces the program at this path. */
export function writeProgram(path: string, script: string): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, `#!/bin/sh\n${script}\n`)
  chmodSync(path, 0o755)
}

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'

/** Gives every test of the file an empty home folder of its own and takes it away afterwards. */
export function useFreshHome(): void {
  const before = process.env.HOME
  beforeEach(() => {
    process.env.HOME = mkdtempSync(join(tmpdir(), 'ombrel-home-'))
  })
  afterEach(() => {
    rmSync(process.env.HOME!, { recursive: true, force: true })
    process.env.HOME = before
  })
}

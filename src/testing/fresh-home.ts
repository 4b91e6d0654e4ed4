import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'
import { removeHome } from './remove-home.ts'

/** Gives every test of the file an empty home folder of its own and takes it away afterwards. */
export function useFreshHome(): void {
  const before = process.env.HOME
  beforeEach(() => {
    process.env.HOME = mkdtempSync(join(tmpdir(), 'ombrel-home-'))
  })
  afterEach(() => {
    removeHome(process.env.HOME!)
    process.env.HOME = before
  })
}

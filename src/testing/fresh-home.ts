import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'
import { removeHome } from './remove-home.ts'

/** Gives each test of the file a new, empty home folder, and deletes it afterwards. */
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

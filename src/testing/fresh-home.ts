import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach } from 'vitest'
import { removeHome } from './remove-home.ts'

/** Gives each test of the file a new, empty home folder, and deletes it afterwards. */
export function useFreshHome(): void {
  const before = process.env.HOME
  let home: string
  beforeEach(() => {
    home = mkdtempSync(join(tmpdir(), 'ombrel-home-'))
    process.env.HOME = home
  })
  afterEach(() => {
    // A test may have moved its home folder, or put another one into it.
    for (const folder of [home, process.env.HOME!]) removeHome(folder)
    process.env.HOME = before
  })
}

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Runs a measurement in this process with an empty home folder, and removes that folder afterwards. */
export async function inFreshHome<Result>(measure: (home: string) => Promise<Result>): Promise<Result> {
  const homeBefore = process.env.HOME
  const home = mkdtempSync(join(tmpdir(), 'ombrel-bench-'))
  process.env.HOME = home
  try {
    return await measure(home)
  } finally {
    process.env.HOME = homeBefore
    rmSync(home, { recursive: true })
  }
}

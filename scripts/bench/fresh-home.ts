import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** For what is measured in this very process: the files lie in a home folder of their own, which is gone afterwards. */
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

import { createDesk } from '../../src/platform/desk/desk.ts'
import { useDesktop } from '../../src/platform/desktop.ts'
import { makeOwnFolder, removeOwnFolder } from '../../src/testing/own-folder.ts'

/** Runs a measurement in this process with an empty home folder, and removes that folder afterwards. */
export async function inFreshHome<Result>(measure: (home: string) => Promise<Result>): Promise<Result> {
  const homeBefore = process.env.HOME
  const home = makeOwnFolder('bench')
  process.env.HOME = home
  // The core tells its windows what has changed.
  useDesktop(createDesk())
  try {
    return await measure(home)
  } finally {
    process.env.HOME = homeBefore
    removeOwnFolder(home)
  }
}

// Each run of the tests has a folder of its own, in which all others are made. The home folder and the temp folder of whoever runs them
// stay as they are, and what a test leaves behind is deleted at the end.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { makeOwnFolder, removeOwnFolder } from './own-folder.ts'

export function setup(): () => void {
  const folder = makeOwnFolder('tests')
  // The processes of the tests inherit these.
  process.env.HOME = folder
  process.env.TMPDIR = folder
  process.env.PATH = `${refusingPrograms(folder)}:${process.env.PATH}`
  return () => removeOwnFolder(folder)
}

/** On a Mac, Ombrel ends programs by these names whatever their home folder is. The user's own Ombrel must keep its programs. */
function refusingPrograms(folder: string): string {
  const programs = join(folder, 'programs')
  mkdirSync(programs)
  for (const name of ['launchctl', 'pkill']) {
    writeFileSync(join(programs, name), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  }
  return programs
}

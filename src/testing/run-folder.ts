// Each run of the tests has a folder of its own, in which all others are made. The home folder and the temp folder of whoever runs them
// stay as they are, and what a test leaves behind is deleted at the end.

import { join } from 'node:path'
import { writeProgram } from './mac.ts'
import { makeOwnFolder, removeOwnFolder } from './own-folder.ts'

export function setup(): () => void {
  const folder = makeOwnFolder('tests')
  const programs = join(folder, 'programs')
  // With these, Ombrel on a Mac ends programs by name, whatever their home folder is. The user's own Ombrel needs them.
  for (const name of ['launchctl', 'pkill']) writeProgram(join(programs, name), 'exit 1')
  // The processes of the tests inherit these.
  Object.assign(process.env, { HOME: folder, TMPDIR: folder, PATH: `${programs}:${process.env.PATH}` })
  return () => removeOwnFolder(folder)
}

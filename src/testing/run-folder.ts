// Each run of the tests has a folder of its own, in which all others are made. The home folder and the temp folder of whoever runs them
// stay as they are, and what a test leaves behind is deleted at the end.

import { makeOwnFolder, removeOwnFolder } from './own-folder.ts'

export function setup(): () => void {
  const folder = makeOwnFolder('tests')
  // The processes of the tests inherit these.
  process.env.HOME = folder
  process.env.TMPDIR = folder
  return () => removeOwnFolder(folder)
}

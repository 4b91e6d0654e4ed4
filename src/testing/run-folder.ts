// Each run of the tests has a temp folder of its own, and what they leave there is deleted at the end.

import { makeOwnFolder, removeOwnFolder } from './own-folder.ts'

export function setup(): () => void {
  const folder = makeOwnFolder('tests')
  // The processes of the tests inherit this.
  process.env.TMPDIR = folder
  return () => removeOwnFolder(folder)
}

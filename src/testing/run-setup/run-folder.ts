// Each run of the tests has a temp folder of its own, which is deleted at the end with all that they have left there.

import { makeOwnFolder } from '../own-folder.ts'

export function setup(): void {
  // The processes of the tests inherit this.
  process.env.TMPDIR = makeOwnFolder('tests')
}

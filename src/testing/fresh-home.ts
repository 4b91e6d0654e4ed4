import { beforeEach } from 'vitest'
import { isOwnFolder, makeOwnFolder, removeOwnFolder } from './own-folder.ts'

/** Gives each test of the file a new, empty home folder, and deletes it afterwards. */
export function useFreshHome(): void {
  const homeBetweenTests = process.env.HOME
  if (!isOwnFolder(homeBetweenTests)) {
    throw new Error(
      'Run the tests from the top folder of the project. Here, they would use your own home folder.',
    )
  }
  beforeEach(() => {
    const home = makeOwnFolder('home')
    process.env.HOME = home
    return () => {
      process.env.HOME = homeBetweenTests
      removeOwnFolder(home)
    }
  })
}

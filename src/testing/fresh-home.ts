import { beforeEach } from 'vitest'
import { makeOwnFolder, removeOwnFolder } from './own-folder.ts'

/** Gives each test of the file a new, empty home folder, and deletes it afterwards. */
export function useFreshHome(): void {
  const homeBetweenTests = process.env.HOME
  beforeEach(() => {
    const home = makeOwnFolder('home')
    process.env.HOME = home
    return () => {
      process.env.HOME = homeBetweenTests
      removeOwnFolder(home)
    }
  })
}

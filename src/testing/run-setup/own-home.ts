import { join } from 'node:path'
import { writeProgram } from '../mac.ts'
import { makeOwnFolder } from '../own-folder.ts'

/** Gives this process and those that it starts a new, empty home folder, and returns it. */
export function useOwnHome(word: string): string {
  const home = makeOwnFolder(word)
  // With these, Ombrel on a Mac ends programs by name, whatever their home folder is. The user's own Ombrel needs them.
  const programs = join(home, 'refusing')
  for (const name of ['launchctl', 'pkill']) writeProgram(join(programs, name), 'exit 1')
  Object.assign(process.env, { HOME: home, PATH: `${programs}:${process.env.PATH}` })
  return home
}

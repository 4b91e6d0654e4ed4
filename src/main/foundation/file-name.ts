import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { excerpt } from '../../shared/text.ts'

/**
 * Common disks allow names of 255 bytes, of which a Chinese character takes three. Some are kept free for a number that
 * may be appended.
 */
const MOST_BYTES = 255 - '-999'.length

/** Shortens the name of a file, given without its ending, until every common disk accepts it. */
export function fittingStem(stem: string, ending: string): string {
  let fitting = stem
  while (Buffer.byteLength(fitting + ending) > MOST_BYTES) fitting = excerpt(fitting, 0, fitting.length - 1)
  return fitting
}

/** Returns a name that is not taken: the given one, or the same with a number from 2 on, such as "plan-2". */
export function freeName(name: string, isTaken: (name: string) => boolean): string {
  let free = name
  for (let number = 2; isTaken(free); number++) free = `${name}-${number}`
  return free
}

/**
 * Returns a name for a new file in a folder, with its ending (such as ".png"). Asks the disk, which alone
 * knows what it takes for the same name.
 */
export function freeFileName(folder: string, stem: string, ending: string): string {
  return freeName(stem, (one) => existsSync(join(folder, one + ending))) + ending
}

/**
 * Returns the ways in which links can write the name of a file. A space may be written as "%20", and "é" may be one
 * character in the link but two in the name of the file.
 */
export function writtenAs(name: string): string[] {
  return [name, name.normalize('NFC')].flatMap((one) => [one, encodeURI(one)])
}

/** Returns the same for all names that the disk of a Mac takes for one, such as "Readme" and "README". */
export function likeName(path: string): string {
  return path.normalize('NFC').toLowerCase()
}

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

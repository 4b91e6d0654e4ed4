import { excerpt } from '../../shared/text.ts'

/** No common disk takes more for one name, and a number may follow. A Chinese character is three bytes. */
const MOST_BYTES = 255 - '-999'.length

/** As much of a file's name without its ending as every disk takes. */
export function fittingStem(stem: string, ending: string): string {
  let fitting = stem
  while (Buffer.byteLength(fitting + ending) > MOST_BYTES) fitting = excerpt(fitting, 0, fitting.length - 1)
  return fitting
}

import { number, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import type { Args, Tool } from '../tool.ts'

/** Some models send arguments of these types as a text. */
const SENT_AS_TEXT = ['object', 'array', 'boolean']

/** Returns the arguments with the types that the tool declares. */
export function asDeclared(args: Args, { parameters }: Tool): Args {
  const declared = record(parameters.properties)
  const read = (name: string, value: unknown) => {
    if (typeof value !== 'string' || !SENT_AS_TEXT.includes(trimmed(record(declared[name]).type)))
      return value
    return parsedJson(value) ?? value
  }
  return Object.fromEntries(Object.entries(args).map(([name, value]) => [name, read(name, value)]))
}

/** Reads a number from 1 to `most` that the model has given. Returns `usual` if there is none. */
export function howMany(wanted: unknown, usual: number, most: number): number {
  return Math.min(Math.max(Math.round(number(wanted)) || usual, 1), most)
}

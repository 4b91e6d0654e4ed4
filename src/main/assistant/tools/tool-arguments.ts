import { number, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import type { Args, Tool } from './tool.ts'

/** What some models send as its text among the arguments. */
const SENT_AS_TEXT = ['object', 'array', 'boolean']

/** The arguments as the tool declares them. */
export function asDeclared(args: Args, { parameters }: Tool): Args {
  const declared = record(parameters.properties)
  const read = (name: string, value: unknown) => {
    if (typeof value !== 'string' || !SENT_AS_TEXT.includes(trimmed(record(declared[name]).type)))
      return value
    return parsedJson(value) ?? value
  }
  return Object.fromEntries(Object.entries(args).map(([name, value]) => [name, read(name, value)]))
}

/** How many of something the model wants, from 1 to `most`; `usual` when it doesn't say. */
export function howMany(wanted: unknown, usual: number, most: number): number {
  return Math.min(Math.max(Math.round(number(wanted)) || usual, 1), most)
}

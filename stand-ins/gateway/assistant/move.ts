import { tell } from './results.ts'
import type { Talk, ToolCall } from './talk.ts'

/** What the assistant does next: answers the user with a text, or calls tools. */
export type Move = string | ToolCall[]

export const call = (name: string, args: Record<string, unknown> = {}): ToolCall[] => [{ name, args }]

export const resultOf = ({ calls }: Talk, name: string) => calls.findLast((one) => one.name === name)?.result

/** Calls a tool, and tells the user the result when it is known. */
export function doAndTell(talk: Talk, name: string, args: Record<string, unknown>): Move {
  const done = talk.calls.findLast((one) => one.name === name)
  return done ? tell(done, talk.language) : call(name, args)
}

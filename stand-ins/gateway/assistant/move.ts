import { tell } from './results.ts'
import type { Talk, ToolCall } from './talk.ts'

/** What is said to the user, or what is called before anything is said. */
export type Move = string | ToolCall[]

export const call = (name: string, args: Record<string, unknown> = {}): ToolCall[] => [{ name, args }]

export const resultOf = ({ calls }: Talk, name: string) => calls.findLast((one) => one.name === name)?.result

/** Calls a tool, then says what came of it. */
export function doAndTell(talk: Talk, name: string, args: Record<string, unknown>): Move {
  const done = talk.calls.findLast((one) => one.name === name)
  return done ? tell(done, talk.language) : call(name, args)
}

import type { Talk, ToolCall } from './talk.ts'

/** What is said to the user, or what is called before anything is said. */
export type Move = string | ToolCall[]

export const call = (name: string, args: Record<string, unknown> = {}): ToolCall[] => [{ name, args }]

export const resultOf = ({ calls }: Talk, name: string) => calls.findLast((one) => one.name === name)?.result

/** What a tool told the model, without what is for the model alone. */
export const forUser = (result: string) => result.replace(/\s*\(?\bid: [\w-]+\)?/g, '')

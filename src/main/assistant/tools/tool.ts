import type { Texts } from '../../../shared/interface-language.ts'
import { excerpt } from '../../../shared/text.ts'
import type { Turn } from '../turn.ts'

/** What a model sent, so each field is read with `shared/untrusted.ts`. */
export type Args = Record<string, unknown>

/** All that there is to say about a tool, in one place. */
export interface Tool {
  name: string
  /** Told to the model: when to use it, and how. */
  description: string
  /** The JSON Schema of its arguments. */
  parameters: Record<string, unknown>
  /** What the user reads while it runs; "Working on it…" without one. */
  status?: Texts | ((args: Args) => Texts)
  /** Whether a call changes something: the write gate then decides about it. */
  writes: boolean | ((args: Args) => boolean)
  /**
   * Of a call that waits for the go-ahead in every turn, because the user has to see first what it writes: what the model is
   * told then, and the words that it has to show. `about` says what is written: a later call about the same takes the place
   * of the earlier one.
   */
  asksFirst?(args: Args): Promise<{ about: string; text: string; shows: string } | null>
  /**
   * Whether a call that writes takes something away, gives an order that lasts or changes what others may see, without the
   * user's own words having asked for just that. It then waits also where words of others are only at hand. Whom a call
   * reaches is asked of every one (`trust/named-people.ts`).
   */
  isGrave?(args: Args, turn: Turn): boolean | Promise<boolean>
  /**
   * Whether the user speaks of such a thing, when nobody else sees it and a click undoes it. It is then done at once also after
   * a text of others was read: "put what Ann wants on my list" would otherwise ask each time.
   */
  isAskedFor?(args: Args, turn: Turn): boolean
  /** For a tool that the model is not told of at all times. */
  isOffered?(): boolean
  /** What it did is no matter for the log of deeds. */
  isUnlogged?: true
  run(args: Args, turn: Turn): ToolResult | Promise<ToolResult>
}

/** Worded for the model: what happened, what to tell the user, what not to try again. */
export interface ToolResult {
  text: string
  /** False when nothing came of the call, whatever the words say. */
  done: boolean
  /** Nobody knows whether anything came of it, such as of a mail whose sending took too long: it must not be tried again. */
  isUnsure?: true
}

export const did = (text: string): ToolResult => ({ text, done: true })
export const didNot = (text: string): ToolResult => ({ text, done: false })
export const unsure = (text: string): ToolResult => ({ text, done: false, isUnsure: true })

/** What a tool has read, short enough for the model to keep the conversation in mind. */
export function cut(answer: string, most: number): string {
  if (answer.length <= most) return answer
  const rest = `[truncated — ${answer.length} chars total; ask for something more specific if you need the rest]`
  return `${excerpt(answer, 0, most)}\n… ${rest}`
}

import type { InterfaceLanguage, Texts } from '../../../shared/interface-language.ts'
import { excerpt } from '../../../shared/text.ts'
import type { HeldCall, Turn } from '../turn.ts'

/** What a model sent, so each field is read with `shared/untrusted.ts`. */
export type Args = Record<string, unknown>

/** All that there is to say about a tool: nothing else knows any by its name. */
export type Tool = ReadingTool | WritingTool

interface AnyTool {
  name: string
  /** Told to the model: when to use it, and how. */
  description: string
  /** The JSON Schema of its arguments. */
  parameters: Record<string, unknown>
  /** What the user reads while it runs; "Working on it…" without one. */
  status?: Texts | ((args: Args) => Texts)
  /** For a tool that the model is not told of at all times. */
  isOffered?(): boolean
  run(args: Args, turn: Turn): ToolResult | Promise<ToolResult>
}

interface ReadingTool extends AnyTool {
  writes: false
}

/** For a tool that changes something: the write gate decides about each call by what stands here, or has the user decide. */
export interface WritingTool extends AnyTool {
  /** Whether a call changes something. The answer may take its time, such as that of a server that has yet to start. */
  writes: true | ((args: Args) => boolean | Promise<boolean>)
  /** What a call does, as the user reads it who decides about it. With the label alone, all arguments stand below it. */
  onCard: Texts | ((call: HeldCall, language: InterfaceLanguage) => CallOnCard)
  /**
   * What the card says besides the arguments, since ids say nothing to the user; null when it can't be found out, and the call
   * can then not be agreed to.
   */
  behind?(args: Args): Promise<Record<string, string> | null>
  /** Whom a call reaches. Nothing reaches anybody whom the user has not named before they have seen it. */
  reaches: 'nobody' | ((args: Args) => Reach | Promise<Reach>)
  /**
   * Whether a call takes something away, gives an order that lasts or changes what others may see, without the user's own words
   * having asked for just that. It then waits also where words of others are only at hand.
   */
  isGrave: false | ((args: Args, turn: Turn) => boolean | Promise<boolean>)
  /**
   * Whether the user speaks of such a thing, when nobody else sees it and a click undoes it. It is then done at once also after
   * a text of others was read: "put what Ann wants on my list" would otherwise ask each time.
   */
  isAskedFor?(args: Args, turn: Turn): boolean
  /**
   * Of a call that waits for the go-ahead in every turn, because the user has to see first what it writes: what the model is
   * told then, and the words that it has to show. `about` says what is written: a later call about the same takes the place
   * of the earlier one.
   */
  asksFirst?(args: Args): Promise<{ about: string; text: string; shows: string } | null>
  /**
   * Whether the assistant may prepare a call while nobody is there, for the user to decide about later. Never one that deletes
   * or changes what the user has.
   */
  mayBePrepared: boolean | ((args: Args) => boolean)
  /** The arguments of a prepared call in a form that is still right later, or why it can't wait, worded for the model. */
  prepare?(args: Args): { args: Args } | { hindrance: string }
  /** Until when a prepared call can wait for the user. */
  lapsesAt?(args: Args): number
  /** For a tool whose deeds are no matter for the log of deeds. */
  isUnlogged?: true
}

/** What a card shows of a call. */
export interface CallOnCard {
  /** What the call does, and with what: "Add a to-do: Call Ann". */
  title: Labelled
  details?: Labelled[]
  /** Arguments that are shown under their own names. */
  fields?: Args
}

/** Without words the label stands alone. */
export type Labelled = [label: Texts, words: string]

/**
 * Addresses in small letters, and names of people, channels and groups as the call has them; or an order that the assistant
 * carries out later, as if the user had given it, so that it reaches whomever it names.
 */
export type Reach = string[] | 'unknown' | { order: string }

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

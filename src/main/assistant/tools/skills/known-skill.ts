import type { Texts } from '../../../../shared/interface-language.ts'
import type { Turn } from '../../turn.ts'
import type { ToolResult } from '../tool.ts'

export interface SkillCall {
  skillId: string
  /** Empty to have the skill's tools listed. */
  tool: string
  /** The arguments for that tool. */
  inner: Record<string, unknown>
}

/**
 * All that is known about one skill of the local service. Whatever is left out, or answered with null, is told by the names of
 * its tools and arguments, as it is for skills that nobody here knows.
 */
export interface KnownSkill {
  /** What the user calls it. */
  name: Texts
  /** The call as the skill takes it, where models like to write it in another way. */
  inPlainForm?(call: SkillCall): SkillCall
  /** What a call does, where its arguments say that. */
  deed?(call: SkillCall): Deed
  /** Whether a call changes something. */
  writes?(call: SkillCall): boolean | null
  /** How near an answer brings words of others. */
  othersWords?(call: SkillCall): Turn['othersWords'] | null
  /** Whether the answer is a whole document, which is of no use when only its beginning is there. */
  answersWithDocument?(call: SkillCall): boolean

  /** What the card calls a call, in place of its tool. */
  title?(call: SkillCall): Texts | null
  /** How to find the event that a call moves or cancels. */
  findEvent?(call: SkillCall): (() => Promise<Record<string, unknown> | null>) | null
  /** What the card says of any other thing that a call names by its id; null when that can't be found. */
  behind?(call: SkillCall): Promise<Record<string, string> | null>
  /** Whether only the user sees what a call changes. */
  staysHere?(call: SkillCall): boolean
  /** Whether a call is grave, in the sense in which a tool of the assistant is (`WritingTool`). */
  isGrave?(call: SkillCall, turn: Turn): boolean | null
  /** Whether the user speaks of such a thing, when nobody else sees it and a click undoes it. */
  isAskedFor?(call: SkillCall, turn: Turn): boolean
  /** Whether the assistant may prepare a call while nobody is there. */
  mayBePrepared?(call: SkillCall): boolean

  /** What is done in the skill's place. */
  instead?(call: SkillCall): Promise<ToolResult> | null
  /** What has to be done right before the skill is called. */
  before?(call: SkillCall): Promise<void>
}

export interface Deed {
  /** What is done: "+send", "create_page". */
  verb: unknown
  /** With which things: "users drafts". */
  things: string
  /** What runs, as the user reads it, in several parts: "gmail", "+send". */
  route: unknown[]
  /** The arguments besides. */
  said: Record<string, unknown>
}

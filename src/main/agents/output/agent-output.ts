// What coding agents report, in one form for all of them.

import { clip } from '../../../shared/text.ts'
import { isRecord, parsedJson } from '../../../shared/untrusted.ts'
import type { Wanted } from './agent-failure.ts'

/** One tool call of an agent. */
export interface AgentStep {
  tool: string
  /** The most informative input of the call, such as a command or a path, on one line. */
  detail: string
  /** The name by which the agent reports later what has become of the call. */
  id?: string
  /** Set if the call hasn't succeeded. */
  fault?: StepFault
}

/** A command has ended with an error, or it was refused or couldn't begin. */
export type StepFault = 'failed' | 'not run'

/** What an agent reports while it works. */
export type AgentEvent =
  | { kind: 'steps'; steps: AgentStep[] }
  /** A piece of a message that the agent is writing. */
  | { kind: 'text'; text: string }
  /** These calls have ended. */
  | { kind: 'ended'; calls: { id: string; fault?: StepFault }[] }
  /**
   * The usage limit of the account is reached. `resetsAt` is null if the agent doesn't know when it ends. If it `isWaiting`, it prints
   * nothing more until then.
   */
  | { kind: 'quota'; resetsAt: number | null; isWaiting?: true }
  /** The sign-in is refused. */
  | { kind: 'signedOut' }
  | { kind: 'result'; result: AgentResult }

export interface AgentResult {
  /** The answer, or an empty text. */
  text: string
  /** Why there is no answer, mostly in the agent's own words. */
  error?: string
  /** What Antigravity had no permission for, if that is why. */
  wanted?: Wanted
  /** The agent wanted to change files, and each of these changes was refused or has failed. */
  madeNoChange?: boolean
}

const DETAIL_MAX = 200

export function stepDetail(text: string): string {
  return clip(text.replace(/\s+/g, ' '), DETAIL_MAX)
}

/** Returns the JSON object at the end of an output. There may be other text before it. */
export function embeddedObject(output: string): Record<string, unknown> | null {
  const value = output.includes('{') ? parsedJson(output.slice(output.indexOf('{'))) : null
  return isRecord(value) ? value : null
}

// What a stand-in for a coding agent has been told to do, by a test or by hand: a JSON file for each of them.

import { rmSync } from 'node:fs'
import { inStandIn, readJson, writeWhole } from '../local-service/data-folder.ts'

export type AgentProgram = 'claude' | 'codex' | 'agy' | 'cursor-agent'

export type AgentFault =
  | 'signed out'
  | 'out of quota'
  /** The quota ends in the middle of the task, when a part of the changes is already made. */
  | 'runs out'
  | 'outdated'
  /** The program doesn't start, as after a damaged installation. */
  | 'broken'
  /** The model doesn't want to do the task. */
  | 'refuses'
  | 'crashes'
  /** Does nothing at all, and doesn't even tell its version. */
  | 'stuck'
  | 'hangs'
  /** Hangs, and doesn't end when it is asked to. */
  | 'hangs on'
  | 'floods'
  /** Only for Antigravity: tries what it may not do, which ends it. */
  | 'denied'
  /** Only for Claude Code: a helper in the background is to do the work, and never comes to an end. */
  | 'uses helpers'
  /** Leaves a program running that goes on writing into the folder. */
  | 'leaves programs'

export interface Told {
  fault?: AgentFault
  /** Shell commands that are run in the folder instead of the task. */
  script?: string
  /** The answer, in place of the one that tells what was done. */
  answer?: string
  /** What a reader answers to tasks that contain certain words, by these words. */
  answers?: Record<string, string>
}

const fileOf = (program: AgentProgram) => inStandIn(`${program}.json`)

export function told(program: AgentProgram): Told {
  return readJson<Told>(fileOf(program)) ?? {}
}

/** Tells a stand-in what it does from now on. Without `what`, it works as usual again. */
export function tell(program: AgentProgram, what?: Told): void {
  if (what) writeWhole(fileOf(program), JSON.stringify(what))
  else rmSync(fileOf(program), { force: true })
}

// Asks the program of an agent for its version, and whether somebody is signed in.

import { homedir } from 'node:os'
import type { AgentId } from '../../shared/agent-profiles.ts'
import { inheritedVariables } from '../foundation/system/inherited-variables.ts'
import { pathBeside } from '../foundation/system/search-path.ts'
import { isAntigravity } from './command-line.ts'
import { startGroup } from './process-group.ts'
import { codexSettings } from './reader-agent.ts'

export interface AgentProbe {
  version?: string
  /** Undefined if the program doesn't say it. */
  isSignedIn?: boolean
  /** Why the agent can't be used: Google has retired the program, or the program doesn't run. */
  why?: 'retired' | 'broken'
}

interface Answer {
  /** Everything that the program has printed, errors included. */
  output: string
  hasFailed: boolean
  hasTimedOut: boolean
}

const TIMEOUT_MS = 6000
const MOST_CHARS = 64 * 1024

/** With these arguments, the programs say whether somebody is signed in. Antigravity only says it in the log of a run. */
const STATUS_ARGS: Partial<Record<AgentId, string[]>> = {
  claude: ['auth', 'status'],
  codex: ['login', 'status'],
  cursor: ['status'],
}

export async function probeAgent(id: AgentId, executable: string): Promise<AgentProbe> {
  const { output, hasTimedOut } = await ask(executable, ['--version'])
  const version = versionIn(output)
  if (id === 'gemini' && !isAntigravity(executable)) return { version, why: 'retired' }
  if (!version) return hasTimedOut ? {} : { why: 'broken' }
  const statusArgs = STATUS_ARGS[id]
  if (!statusArgs) return { version }
  // With a model server of the user's own, Codex needs no account.
  if (id === 'codex' && /^\s*model_provider\s*=/m.test(codexSettings())) return { version }
  const answer = await ask(executable, statusArgs)
  const isSignedIn = signedInFrom(answer.output) ?? (id === 'codex' && !answer.hasFailed ? true : undefined)
  const isBroken = isSignedIn === undefined && answer.hasFailed && !answer.hasTimedOut
  return { version, isSignedIn, ...(isBroken && { why: 'broken' }) }
}

function versionIn(output: string): string | undefined {
  return /\d+\.\d+(?:\.\d+)?/.exec(output)?.[0]
}

/** Reads the status of any of the agents. Returns undefined if it doesn't say whether somebody is signed in. */
export function signedInFrom(output: string): boolean | undefined {
  const [, isSignedIn] = /"loggedIn"\s{0,9}:\s{0,9}(true|false)/i.exec(output) ?? []
  if (isSignedIn) return isSignedIn.toLowerCase() === 'true'
  if (SIGNED_OUT.test(output)) return false
  return SIGNED_IN.test(output) || undefined
}

const SIGNED_OUT =
  /not (?:logged in|authenticated|signed in)|login required|please (?:run|log|sign)|run \/login/i
const SIGNED_IN = /logged in|(?:authenticated|signed in) as|status:\s{0,9}(?:ok|authenticated)/i

/** Like a run, the question ends with Ombrel, even if the program hangs. */
async function ask(executable: string, args: string[]): Promise<Answer> {
  let output = ''
  let errors = ''
  const program = startGroup(executable, args, {
    folder: homedir(),
    env: { ...inheritedVariables(), PATH: pathBeside(executable) },
    // A program that waits for input ends at once.
    input: '',
    onOutput(chunk) {
      output = (output + chunk).slice(0, MOST_CHARS)
    },
    onErrors(chunk) {
      errors = (errors + chunk).slice(0, MOST_CHARS)
    },
  })
  let hasTimedOut = false
  const limit = setTimeout(() => {
    hasTimedOut = true
    program.stop(0)
  }, TIMEOUT_MS)
  const exitCode = await program.ended.catch(() => null)
  clearTimeout(limit)
  return { output: `${output}\n${errors}`, hasFailed: exitCode !== 0, hasTimedOut }
}

// Decides what the result of an agent's run is: an answer, or the reason why there is none. Callers look for numbers and
// words in some of the sentences below, so these can't be changed without changing the callers.

import { type AgentId, agentDisplayName } from '../../shared/agent-profiles.ts'
import { counted } from '../../shared/counts.ts'
import { type AgentResult, antigravityResult, claudeResult } from './agent-output.ts'

export const AGENT_NEEDS_LOGIN = 'agent-needs-login'
export const GEMINI_RETIRED = 'gemini-cli-retired'
/** The system has refused the fence (see `fence.ts`). The caller can run the agent again without it. */
export const FENCE_FAILED = 'fence-failed'
/** Claude Code may run commands, but only in a sandbox for which programs are missing (see `claude-confinement.ts`). */
export const SANDBOX_MISSING = 'sandbox-missing'

/** Messages of agents when nobody is signed in. */
export const LOGIN_WALL = new RegExp(
  [
    'not (?:logged|signed) in|not authenticated|login required',
    'please (?:run|sign in|log in|authenticate)',
    'unauthori[sz]ed|authentication (?:required|failed|needed)',
    'no api key|invalid api key|oauth session expired|could not be refreshed',
    'run.{0,24}(?:/login|login|auth)\\b',
    'sign in (?:to|at) https?://',
  ].join('|'),
  'i',
)
const RETIRED_GEMINI = /IneligibleTier|no longer supported for Gemini|migrate to the Antigravity/i
const FENCE_REFUSED_EXIT = 65

export type StopReason = 'timeout' | 'cancel' | 'login' | 'flood'

export interface EndedRun {
  id: AgentId
  stopReason?: StopReason
  /** How long the agent was running. */
  tookMs: number
  /** Null if the program was ended by a signal. */
  exitCode: number | null
  output: { plain: string; result: AgentResult | null; hasEvents: boolean }
  /** The end of the error output. */
  errors: string
  /** Whether the program is Antigravity, and not the older Gemini program with the same agent id. */
  usesAntigravity: boolean
  isFenced: boolean
  /** Whether Antigravity's log says that nobody is signed in. The program's output doesn't say so. */
  isSignedOut: boolean
}

/** `outcome` is a short description for the log of the run. */
export type Ending = { outcome: string } & ({ answer: string } | { failure: string })

export function endingOf(run: EndedRun): Ending {
  if (run.stopReason) return stopped(run, run.stopReason)
  const { text, error, denied } = answerOf(run)
  if (error) {
    if (denied) console.warn(`[agents] antigravity denied actions: ${denied.join(', ')}`)
    if (run.isSignedOut) {
      return { outcome: 'Antigravity is not signed in (its own log)', failure: AGENT_NEEDS_LOGIN }
    }
    if (LOGIN_WALL.test(error)) return { outcome: error, failure: AGENT_NEEDS_LOGIN }
    return { outcome: denied ? `${error} — denied: ${denied.join(', ')}` : error, failure: error }
  }
  if (text) return { outcome: 'finished', answer: text }
  return run.exitCode === 0 ? endedSilently(run) : failedSilently(run)
}

function stopped({ id, tookMs, output }: EndedRun, reason: StopReason): Ending {
  if (reason === 'cancel') return { outcome: 'cancelled', failure: 'Cancelled.' }
  if (reason === 'login') {
    return { outcome: 'stopped: the CLI asked for a sign-in', failure: AGENT_NEEDS_LOGIN }
  }
  if (reason === 'flood') {
    return { outcome: 'stopped: endless output', failure: `${agentDisplayName(id)} didn't stop printing.` }
  }
  const minutes = Math.max(1, Math.round(tookMs / 60_000))
  const partialAnswer = output.hasEvents ? (output.result?.text ?? '') : output.plain.trim()
  if (partialAnswer) {
    console.warn(`[agents] ${id} was stopped after ${minutes} min with output in hand — using it`)
    return { outcome: 'timed out with partial output', answer: partialAnswer }
  }
  const failure = `${agentDisplayName(id)} timed out after ${counted(minutes, 'minute')}. Try a smaller task, or run it in a terminal.`
  return { outcome: 'timed out', failure }
}

function answerOf({ id, output, usesAntigravity }: EndedRun): AgentResult {
  const text = output.plain.trim()
  if (usesAntigravity) return antigravityResult(text)
  // If an agent has printed events, its other output isn't the answer.
  if (output.hasEvents) return output.result ?? { text: '' }
  return id === 'claude' ? claudeResult(text) : { text }
}

function endedSilently({ id, errors }: EndedRun): Ending {
  if (!/permission/i.test(errors)) return { outcome: 'finished with no output', answer: '' }
  return {
    outcome: 'stopped at a permission wall (stderr)',
    failure: `${agentDisplayName(id)} stopped because the task needed a permission it cannot ask for in the background (running a command or editing files). Ask for something it can research and answer, or run it in a terminal.`,
  }
}

function failedSilently({ id, exitCode, errors, isFenced }: EndedRun): Ending {
  if (RETIRED_GEMINI.test(errors)) {
    return { outcome: 'the retired Gemini CLI refused', failure: GEMINI_RETIRED }
  }
  if (isFenced && exitCode === FENCE_REFUSED_EXIT && /^sandbox-exec:/m.test(errors)) {
    console.warn(`[agents] the fence profile was refused: ${lastLines(errors, 2)}`)
    return { outcome: 'sandbox-exec refused the fence profile', failure: FENCE_FAILED }
  }
  if (/sandbox required but unavailable/i.test(errors)) {
    return { outcome: 'there is no sandbox for its commands', failure: SANDBOX_MISSING }
  }
  if (/^error: (?:unexpected argument|unknown option)/m.test(errors)) {
    const failure = `${agentDisplayName(id)} is too old: this requires a newer version.`
    return { outcome: 'the CLI does not know an argument', failure }
  }
  if (LOGIN_WALL.test(errors)) {
    return { outcome: 'the CLI is signed out (stderr)', failure: AGENT_NEEDS_LOGIN }
  }
  const outcome = `exited with code ${exitCode} and no output`
  const said = errors && ` Last stderr: ${lastLines(errors, 3)}`
  return { outcome, failure: `${agentDisplayName(id)} ${outcome}.${said}` }
}

function lastLines(text: string, count: number): string {
  return text.trim().split('\n').slice(-count).join(' ').slice(0, 300)
}

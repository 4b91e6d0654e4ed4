// Decides what the result of an agent's run is: an answer, or the reason why there is none.

import type { AgentId } from '../../shared/agent-profiles.ts'
import {
  AgentFailure,
  type FailureReason,
  LOGIN_WALL,
  problemIn,
  problemInPlaceOfAnswer,
} from './output/agent-failure.ts'
import type { AgentResult } from './output/agent-output.ts'
import { antigravityResult } from './output/antigravity-answer.ts'
import { claudeResult } from './output/claude-events.ts'

const RETIRED_GEMINI = /IneligibleTier|no longer supported for Gemini|migrate to the Antigravity/i
const FENCE_REFUSED_EXIT = 65
const SIGNED_OUT: FailureReason = { kind: 'login', hasExpired: false }

/** "full" is a longer answer than Ombrel reads, and "flood" more output than work could have. */
export type StopReason = 'timeout' | 'cancel' | 'login' | 'quota' | 'full' | 'flood'

export interface EndedRun {
  id: AgentId
  stopReason?: StopReason
  /** How long the agent was running. */
  tookMs: number
  /** Null if the program was ended by a signal. */
  exitCode: number | null
  output: { plain: string; result: AgentResult | null; hasEvents: boolean }
  /** Set if the agent has said while it worked that its usage limit is reached. */
  limit?: FailureReason
  /** The end of the error output. */
  errors: string
  /** Whether the program is Antigravity, and not the older Gemini program with the same agent id. */
  usesAntigravity: boolean
  isFenced: boolean
  /** Whether Antigravity's log says that nobody is signed in. The program's output doesn't say so. */
  isSignedOut: boolean
}

/** `outcome` is a short description for the log of the run. If the answer `isCutOff`, the agent may have had more to do. */
export type Ending = { outcome: string } & (
  | { answer: string; isCutOff?: boolean }
  | { failure: AgentFailure }
)

export function endingOf(run: EndedRun): Ending {
  const ending = run.stopReason ? stopped(run, run.stopReason) : ended(run)
  // Agents don't always mark it as an error when they say why they can't work.
  const problem = 'answer' in ending ? problemInPlaceOfAnswer(ending.answer || run.errors) : null
  return problem ? failed(`said in place of an answer: ${problem.kind}`, problem) : ending
}

function failed(outcome: string, reason: FailureReason, message = outcome): Ending {
  return { outcome, failure: new AgentFailure(reason, message) }
}

function ended(run: EndedRun): Ending {
  const { text, error, wanted } = answerOf(run)
  if (!text && run.isSignedOut) return failed('Antigravity is not signed in (its own log)', SIGNED_OUT)
  if (error) {
    if (wanted) console.warn(`[agents] ${error}`)
    return failed(error, wanted ? { kind: 'permission', wanted } : reasonIn(error, run))
  }
  if (text) return { outcome: 'finished', answer: text, isCutOff: run.exitCode !== 0 && !isWhole(text, run) }
  return run.exitCode === 0 ? endedSilently(run) : failedSilently(run)
}

function reasonIn(words: string, { limit, errors }: EndedRun): FailureReason {
  if (/sandbox required but unavailable/i.test(errors)) return { kind: 'sandbox' }
  return LOGIN_WALL.test(words) ? SIGNED_OUT : (problemIn(words) ?? limit ?? { kind: 'other' })
}

function timeoutOf({ tookMs }: EndedRun): FailureReason & { kind: 'timeout' } {
  return { kind: 'timeout', minutes: Math.max(1, Math.round(tookMs / 60_000)) }
}

function stopped(run: EndedRun, reason: StopReason): Ending {
  const { id, limit } = run
  if (reason === 'cancel') return failed('cancelled', { kind: 'other' })
  if (reason === 'login') return failed('stopped: the CLI asked for a sign-in', SIGNED_OUT)
  if (reason === 'quota') return failed('stopped: the CLI waits for its usage limit to end', limit!)
  if (reason === 'flood') return failed('stopped: endless output', limit ?? { kind: 'other' })
  const timeout = timeoutOf(run)
  const { text } = answerOf(run)
  if (!text) return failed('timed out', limit ?? timeout)
  console.warn(`[agents] ${id} was stopped after ${timeout.minutes} min with output in hand — using it`)
  const outcome = `${reason === 'full' ? 'stopped' : 'timed out'} with partial output`
  return { outcome, answer: text, isCutOff: !isWhole(text, run) }
}

/** An answer comes as a whole in an event or in JSON. Of other words, nobody knows whether they were the last. */
const isWhole = (answer: string, { output }: EndedRun) => answer !== output.plain.trim()

function answerOf({ id, output, usesAntigravity }: EndedRun): AgentResult {
  const text = output.plain.trim()
  if (usesAntigravity) return antigravityResult(text)
  // If an agent has printed events, its other output isn't the answer.
  if (output.hasEvents) return output.result ?? { text: '' }
  return id === 'claude' ? claudeResult(text) : { text }
}

function endedSilently({ errors }: EndedRun): Ending {
  // Antigravity doesn't always say what it wanted to do.
  const wanted = /auto-denied/i.test(errors) ? 'other' : /permission/i.test(errors) && 'command'
  if (wanted) return failed('stopped at a permission wall (stderr)', { kind: 'permission', wanted })
  return { outcome: 'finished with no output', answer: '' }
}

function failedSilently(run: EndedRun): Ending {
  const { exitCode, errors, isFenced } = run
  if (RETIRED_GEMINI.test(errors)) return failed('the retired Gemini CLI refused', { kind: 'retired' })
  if (isFenced && exitCode === FENCE_REFUSED_EXIT && /^sandbox-exec:/m.test(errors)) {
    console.warn(`[agents] the fence profile was refused: ${lastLines(errors, 2)}`)
    return failed('sandbox-exec refused the fence profile', { kind: 'fence' })
  }
  if (
    /^(?:error: )?(?:unexpected argument|unknown (?:option|flag)|flags? provided but not defined)/im.test(
      errors,
    )
  ) {
    return failed('the CLI does not know an argument', { kind: 'outdated', needs: '' })
  }
  if (LOGIN_WALL.test(errors)) return failed('the CLI is signed out (stderr)', SIGNED_OUT)
  const outcome = `exited with code ${exitCode} and no output`
  const said = lastLines(errors, 3)
  return failed(outcome, reasonIn(said, run), said ? `${outcome}. Last stderr: ${said}` : outcome)
}

function lastLines(text: string, count: number): string {
  return text.trim().split('\n').slice(-count).join(' ').slice(0, 300)
}

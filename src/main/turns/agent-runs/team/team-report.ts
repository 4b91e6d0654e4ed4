// What one of several agents has brought, in the form in which the assistant's model gets it.

import { type AgentId, agentDisplayName } from '../../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../../shared/contract/bot-chat.ts'
import { errMsg } from '../../../../shared/text.ts'
import type { AgentTurn } from '../../agent-turn.ts'
import { legFailure } from '../leg-failure.ts'
import { postCard, withCard } from '../run-card.ts'
import { type Leg, runTeamLeg } from '../run-leg.ts'

/** Either what an agent has found, or why it has found nothing, in one line. */
export type LegResult = { ok: true; text: string } | { ok: false; text: string; error: unknown }

/**
 * Has an agent do its part, with a card that shows it. Its failure is a result too, since others may succeed. Only a
 * cancelled turn throws.
 */
export async function legResult(turn: AgentTurn, leg: Leg & { run: AgentRun }): Promise<LegResult> {
  try {
    return { ok: true, text: await withCard(turn, leg.run, () => runTeamLeg(turn, leg)) }
  } catch (error) {
    turn.signal.throwIfAborted()
    console.warn(`[bot] ${leg.agent} did not finish its part: ${errMsg(error)}`)
    return { ok: false, text: legFailure(error, leg.agent, turn).cardLine, error }
  }
}

/** Like `legResult`, for a card that has yet to be posted. */
export async function postedLeg(
  turn: AgentTurn,
  leg: Leg,
  card: Omit<Parameters<typeof postCard>[1], 'agent'>,
): Promise<LegResult & { run: AgentRun }> {
  const run = await postCard(turn, { agent: leg.agent, ...card })
  return { ...(await legResult(turn, { ...leg, run })), run }
}

/** `details` follows the agent's name in the heading. */
export function report(agent: AgentId, details: string, result: LegResult): string {
  const text = result.ok ? result.text : `[did not finish: ${result.text}]`
  return `## ${agentDisplayName(agent)}${details}\n${text}`
}

/** If nobody has succeeded, throws the first error. */
export function throwIfAllFailed(results: readonly LegResult[]): void {
  if (results.some(({ ok }) => ok)) return
  const first = results.find((result) => !result.ok && result.error)
  throw (first && !first.ok && first.error) || new Error('Every teammate failed.')
}

/** Waits until all have ended, even if one of them throws, so that no agent works on after the turn. */
export async function allEnded<Result>(work: readonly Promise<Result>[]): Promise<Result[]> {
  await Promise.allSettled(work)
  return Promise.all(work)
}

// Asks a quick model whether a message gives work to agents, when, and how they are to work together.

import { type AgentId, agentDisplayName } from '../../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../../shared/contract/bot-chat.ts'
import { errMsg, excerpt } from '../../../../shared/text.ts'
import { isSaid } from '../../../assistant/conversation/history-window.ts'
import { mayQuoteOthers } from '../../../assistant/trust/others-words.ts'
import { unlessCancelled } from '../../../assistant/turn.ts'
import { assistJson } from '../../../gateway/models.ts'
import type { AgentTurn } from '../../agent-turn.ts'
import type { RowForAgents } from '../../for-agents.ts'
import { plannerMessages } from './planner-prompt.ts'
import { type PlanVerdict, parsePlan } from './read-plan.ts'

const PATIENCE_MS = 6000
const MOST_ROWS = 4
const ROW_CHARS = 300
const TASK_CHARS = 200

interface Asked {
  /** The message without what the user has pasted. Nobody else can give work to agents. */
  typed: string
  /** The agents with an "@" in the message. */
  atAgents: readonly AgentId[]
  /** The last run of an agent, if it has ended only a few messages ago. */
  recentRun: AgentRun | null
  /** The user has asked for something else since that run. */
  isPassed: boolean
}

/** Returns null if no model can be reached in time. Rules then have to do. */
export async function planTeamTurn(
  { asked, history, signal }: AgentTurn,
  { typed, atAgents, recentRun, isPassed }: Asked,
): Promise<PlanVerdict | null> {
  const startedAt = Date.now()
  const took = () => `${Date.now() - startedAt} ms`
  const messages = plannerMessages({
    text: typed === asked ? asked : `${typed}\n${PASTED}`,
    atAgents,
    recentRun: recentRun ? runLine(recentRun) + (isPassed ? PASSED : '') : '',
    recent: recentRows(history),
  })
  try {
    const asking = assistJson(messages, { fast: true, timeoutMs: PATIENCE_MS })
    const verdict = parsePlan(await unlessCancelled(asking, signal), {
      text: typed,
      atAgents,
      hasRecentRun: recentRun !== null,
      recentRunAgent: recentRun?.agent,
    })
    console.log(`[team-plan] ${took()} → ${described(verdict)}`)
    return verdict
  } catch (error) {
    signal.throwIfAborted()
    console.warn(`[team-plan] planner unavailable after ${took()}, rules instead: ${errMsg(error)}`)
    return null
  }
}

const PASTED = '[The user has pasted a text here, which the teammates get as well.]'
const PASSED = ' (the user has asked for something else since)'

function runLine({ agent, task, endedAt, startedAt }: AgentRun): string {
  const minutes = Math.max(1, Math.round((Date.now() - (endedAt ?? startedAt)) / 60_000))
  return `${agentDisplayName(agent)} finished “${excerpt(task, 0, TASK_CHARS)}” ${minutes} min ago`
}

/**
 * Agents carry out the tasks that the model words. So it never reads what an agent has brought from the web, or anything else
 * that others may have written.
 */
function recentRows(history: readonly RowForAgents[]): string {
  return history
    .slice(0, -1)
    .filter(isSaid)
    .slice(-MOST_ROWS)
    .map((row) => {
      const isOfOthers = mayQuoteOthers(row) || row.afterMinutes
      return `${row.role}: ${isOfOthers ? '(left out)' : excerpt(row.content, 0, ROW_CHARS)}`
    })
    .join('\n')
}

function described(verdict: PlanVerdict): string {
  if (!verdict.ok) return `refused (${verdict.why})${verdict.unsafe ? ' → nobody' : ' → rules'}`
  const { mode, steps } = verdict.plan
  const parts = steps.map(
    ({ id, agent, after }) => `${id}:${agent}${after.length > 0 ? `<${after.join('+')}` : ''}`,
  )
  return [mode, ...parts].join(' ')
}

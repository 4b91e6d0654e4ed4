// Has coding agents do what a message asks for.

import { type AgentId, agentDisplayName } from '../../../shared/agent-profiles.ts'
import { errMsg } from '../../../shared/text.ts'
import { anotherReadyAgent } from '../../agents/agent-health.ts'
import { getAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { assistantRow, postRow } from '../../chat/post-row.ts'
import { addRunStep, updateRun } from '../../chat/run-cards.ts'
import type { AgentTurn } from '../agent-turn.ts'
import type { AgentsWork, SingleWork } from '../routing/route.ts'
import { isOutOfQuota, legFailure } from './leg-failure.ts'
import { closeOpenCards, postCard, withCard } from './run-card.ts'
import { runAgentLeg } from './run-leg.ts'
import { runChain } from './team/chain.ts'
import { runReview } from './team/review.ts'
import { runSubtasks } from './team/subtasks.ts'
import { runTogetherOrSplit } from './team/together-or-split.ts'

/**
 * A failure of the agents is returned as a value, so that the caller can still let the assistant
 * answer.
 */
export type Outcome =
  /** The agent speaks, or the assistant for several of them. */
  | { reply: string; by: AgentId | 'deepseek' }
  /** Nobody has brought anything. The note says why, and stands above the assistant's own answer. */
  | { failed: string }

/** Throws only if the turn is cancelled. */
export async function putToWork(turn: AgentTurn, who: AgentsWork, note: string): Promise<Outcome> {
  // Follows the agent at work, because the catch below must name the one that failed. After a
  // takeover from codex to claude, it is claude.
  let worker = firstOf(who)
  try {
    if (who.kind !== 'agent') return { reply: await runTeam(turn, who, note), by: 'deepseek' }
    const reply = await runAlone(turn, who, note, (agent) => {
      worker = agent
    })
    return { reply, by: worker }
  } catch (error) {
    // Cards are closed before the check for cancellation, which may throw. In the other order, a
    // cancelled turn would leave cards that are still 'running'.
    await closeOpenCards(turn, error)
    // A cancelled turn must end here and not be answered by the assistant instead.
    turn.signal.throwIfAborted()
    console.warn(`[bot] ${worker} leg failed — answering in-house instead: ${errMsg(error)}`)
    return { failed: legFailure(error, worker, turn).note.trim() }
  }
}

/**
 * For several agents, the first one stands for all in the log and the failure note. The list must
 * not be empty.
 */
function firstOf(who: AgentsWork): AgentId {
  if (who.kind === 'agent') return who.agent
  return (who.kind === 'team' ? who.steps : who.subtasks)[0]!.agent
}

function runTeam(turn: AgentTurn, who: Exclude<AgentsWork, SingleWork>, note: string): Promise<string> {
  if (who.kind === 'subtasks') return runSubtasks(turn, who.subtasks)
  const { mode, steps } = who
  if (mode === 'review') return runReview(turn, steps, note)
  return mode === 'chain' ? runChain(turn, steps, note) : runTogetherOrSplit(turn, { mode, steps }, note)
}

/** `takesOver` is told when another agent works on, because the account of the first has reached its limit. */
async function runAlone(
  turn: AgentTurn,
  { agent, text, task, judges }: SingleWork,
  note: string,
  takesOver: (agent: AgentId) => void,
): Promise<string> {
  const { agentTeam, quotaPolicy } = getAssistantSettings()
  // A judge works in the workspace of the run it judges, which may differ from that of the turn.
  const place = judges ? { ...turn, workspace: judges.workspace } : turn
  const leg = { task: text, label: task, isResumable: !judges }
  if (!agentTeam) {
    // Somebody who has chosen an agent by hand knows that this takes a while.
    const isExpected = turn.history.at(-1)?.chosen?.mode === 'agent'
    // A note is posted in any case, in place of the general words. Without one, nothing is posted
    // if the user chose the agent by hand.
    if (note || !isExpected) {
      const content = note || turn.say(NEEDS_TIME)
      await postRow({ ...assistantRow({ content, quotesOthers: false }), interim: true, answers: null })
    }
    return runAgentLeg(place, { ...leg, agent })
  }
  const role = judges ? ('reviewer' as const) : undefined
  const run = await postCard(place, { agent, task, role, words: note })
  return withCard(turn, run, async () => {
    try {
      return await runAgentLeg(place, { ...leg, agent, run })
    } catch (error) {
      // Evaluated from left to right: another agent is looked for only if the quota is the cause
      // and the settings allow a switch.
      const other =
        isOutOfQuota(error) && quotaPolicy === 'switch' && (await anotherReadyAgent(agent, judges?.run.agent))
      // The turn may have been cancelled during the search, and then no second agent may start.
      turn.signal.throwIfAborted()
      // Goes to withCard, which closes the card as failed, and from there to putToWork.
      if (!other) throw error
      console.log(`[bot] ${agent} is out of quota — handing the task to ${other}`)
      const [name, next] = [agent, other].map(agentDisplayName)
      const step = { en: `${name} is out of quota — ${next} takes over`, zh: `${name} 额度用完，换 ${next}` }
      // The card must have the new agent before that one starts, since closeFailed takes the name
      // for the error from the card.
      await updateRun(run.id, { agent: other })
      await addRunStep(run.id, turn.say(step))
      takesOver(other)
      // This leg stands outside the try, so there is at most one takeover: if the second agent
      // runs out of quota too, the run fails.
      return runAgentLeg(place, { ...leg, agent: other, run })
    }
  })
}

const NEEDS_TIME = {
  en: "This one needs a few minutes — I'll post it right here when it's done.",
  zh: '这个我得花几分钟查——弄好了直接发在这里。',
}

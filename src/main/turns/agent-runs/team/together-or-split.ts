// Several agents that work at the same time: together on the same task, or with the work split between them. If they change files, each
// has a private copy of the folder, and the user adopts what they like.

import type { AgentRun } from '../../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../../shared/contract/workspaces.ts'
import { errMsg } from '../../../../shared/text.ts'
import { updateRun } from '../../../chat/run-cards.ts'
import { createCopy } from '../../../workspaces/private-copies.ts'
import { readOnly } from '../../../workspaces/workspaces.ts'
import type { AgentTurn } from '../../agent-turn.ts'
import type { PlanStep } from '../../routing/plan/plan-shape.ts'
import { stepLegText } from '../../routing/plan/step-text.ts'
import { isWriteAsk } from '../../routing/words/ask-words.ts'
import { postCard } from '../run-card.ts'
import { lockFolder } from '../work-in-folder.ts'
import { writeUp } from '../write-up.ts'
import { teamHandedTo } from './team-lines.ts'
import { allEnded, legResult, report, throwIfAllFailed } from './team-report.ts'

interface Team {
  mode: 'together' | 'split'
  steps: readonly PlanStep[]
}

/** `note` stands above the first card. */
export async function runTogetherOrSplit(turn: AgentTurn, team: Team, note = ''): Promise<string> {
  const { workspace, asked } = turn
  const { mode, steps } = team
  const isSplit = mode === 'split'
  const wantsCopies = [asked, ...steps.map(({ task }) => task)].some(isWriteAsk)
  const hasCopies = wantsCopies && workspace !== null && workspace.level !== 'read'
  const agents = steps.map(({ agent }) => agent)
  let words = [teamHandedTo(turn, { agents, isSplit, hasCopies }), note].filter(Boolean).join(' ')
  const runs: AgentRun[] = []
  for (const { agent, task } of steps) {
    runs.push(await postCard(turn, { agent, task, words }))
    words = ''
  }
  const copies = hasCopies ? await copiesFor(turn, workspace, runs) : []
  const work = steps.map((step, at) => {
    const place = copies[at] ?? readOnly(workspace)
    const task = stepLegText(team, step, asked)
    return legResult(turn, { agent: step.agent, task, run: runs[at]!, isPart: isSplit, workspace: place })
  })
  const results = await allEnded(work)
  throwIfAllFailed(results)
  const reports = steps.map(({ agent, task }, at) => {
    const part = isSplit ? ` — task: ${task}` : ''
    const onlyRead =
      hasCopies && !copies[at]
        ? ' (no private copy could be made: it only read the folder, so there is nothing of its to adopt)'
        : ''
    return report(agent, part + onlyRead, results[at]!)
  })
  return writeUp(turn, reports, {
    status: { en: 'Merging what they found…', zh: '正在汇总大家的结果…' },
    teamwork: { mode, agents: steps.length, hasCopies: copies.some(Boolean) },
  })
}

/** Copies the folder for each run. Returns null in place of a copy that can't be made. */
async function copiesFor(
  turn: AgentTurn,
  workspace: Workspace,
  runs: readonly AgentRun[],
): Promise<(Workspace | null)[]> {
  // While another agent changes the folder, the copies would differ.
  const release = await lockFolder(turn, workspace)
  try {
    return await allEnded(runs.map((run) => copyFor(turn, workspace, run)))
  } finally {
    release()
  }
}

async function copyFor(turn: AgentTurn, workspace: Workspace, { id }: AgentRun): Promise<Workspace | null> {
  try {
    const path = await createCopy(workspace, id)
    await updateRun(id, { role: 'candidate', copy: { path } })
    return { ...workspace, path }
  } catch (error) {
    console.warn(`[bot] no private copy of "${workspace.name}": ${errMsg(error)}`)
    const note = turn.say({
      en: "Couldn't make a private copy here — read-only this time",
      zh: '这里做不了私人副本，这次只读',
    })
    await updateRun(id, { note })
    return null
  }
}

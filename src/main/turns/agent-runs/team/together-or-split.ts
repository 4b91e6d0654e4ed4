// Several agents that work at the same time: on the same request, each in a private copy of the folder, or each on its own
// part.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../../shared/contract/workspaces.ts'
import { errMsg } from '../../../../shared/text.ts'
import { updateRun } from '../../../chat/run-cards.ts'
import { createCopy } from '../../../workspaces/private-copies.ts'
import { readOnly } from '../../../workspaces/workspaces.ts'
import type { AgentTurn } from '../../agent-turn.ts'
import { postCard } from '../run-card.ts'
import { lockFolder } from '../work-in-folder.ts'
import { writeUp } from '../write-up.ts'
import { teamHandedTo } from './team-lines.ts'
import { allEnded, legResult, report, throwIfAllFailed } from './team-report.ts'

interface TeamMember {
  agent: AgentId
  /** The task as its card shows it. */
  task: string
  /** The task as the agent gets it, if that differs. */
  text?: string
}

interface Team {
  members: readonly TeamMember[]
  /** Each agent has a part of its own. */
  isSplit: boolean
  /** The agents change files, each in a copy of the folder. The user then adopts what they like. */
  wantsCopies: boolean
  /** Says who doesn't take part, and why. */
  note?: string
}

export async function runTeamLegs(
  turn: AgentTurn,
  { members, isSplit, wantsCopies, note }: Team,
): Promise<string> {
  const { workspace } = turn
  const hasCopies = wantsCopies && workspace !== null && workspace.level !== 'read'
  const agents = members.map(({ agent }) => agent)
  let words = [teamHandedTo(turn, { agents, isSplit, hasCopies }), note].filter(Boolean).join(' ')
  const runs: AgentRun[] = []
  for (const { agent, task } of members) {
    runs.push(await postCard(turn, { agent, task, words }))
    words = ''
  }
  const copies = hasCopies ? await copiesFor(turn, workspace, runs) : []
  const work = members.map(({ agent, task, text = task }, at) => {
    const copy = copies[at]
    const place = copy ? { workspace: copy, isCopy: true } : { workspace: readOnly(workspace) }
    return legResult(turn, { agent, task: text, run: runs[at]!, isPart: isSplit, ...place })
  })
  const results = await allEnded(work)
  throwIfAllFailed(results)
  const reports = members.map(({ agent, task }, at) => {
    const part = isSplit ? ` — task: ${task}` : ''
    const onlyRead =
      hasCopies && !copies[at]
        ? ' (no private copy could be made: it only read the folder, so there is nothing of its to adopt)'
        : ''
    return report(agent, part + onlyRead, results[at]!)
  })
  return writeUp(turn, reports, {
    status: { en: 'Merging what they found…', zh: '正在汇总大家的结果…' },
    teamwork: { form: 'sideBySide', agents: members.length, isSplit, hasCopies: copies.some(Boolean) },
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

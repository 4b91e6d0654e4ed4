// Independent pieces of a request, which the assistant's model has given to agents by itself.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { errMsg } from '../../../../shared/text.ts'
import type { AgentTurn } from '../../agent-turn.ts'
import { runTeamLeg } from '../run-leg.ts'
import { writeUp } from '../write-up.ts'
import { allEnded } from './team-report.ts'

const MOST_SUBTASKS = 3

export interface Subtask {
  agent: AgentId
  task: string
}

export async function runSubtasks(turn: AgentTurn, given: readonly Subtask[]): Promise<string> {
  const subtasks = given.slice(0, MOST_SUBTASKS)
  // The model has worded these tasks, and not the user. So they get no folder.
  const alone = { ...turn, workspace: null }
  const errors = new Map<number, unknown>()
  let done = 0
  const showProgress = () => {
    const count = `${done}/${subtasks.length}`
    const status = {
      en: `Running ${subtasks.length} subtasks in parallel (${count} done)…`,
      zh: `并行处理 ${subtasks.length} 个子任务（${count} 完成）…`,
    }
    turn.setStatus(turn.say(status))
  }
  showProgress()
  const work = subtasks.map(async ({ agent, task }, at) => {
    const head = `## Subtask ${at + 1}: ${task}`
    try {
      return `${head}\n${await runTeamLeg(alone, { agent, task })}`
    } catch (error) {
      errors.set(at, error)
      return `${head}\n[this subtask FAILED: ${errMsg(error)} — tell the user plainly]`
    } finally {
      done++
      showProgress()
    }
  })
  const reports = await allEnded(work)
  turn.signal.throwIfAborted()
  // The user is told why the first agent has failed.
  if (errors.size === subtasks.length) throw errors.get(0)
  return writeUp(alone, reports, {
    status: { en: 'Digesting the results…', zh: '正在整理结果…' },
  })
}

// Has one agent do one task.

import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { excerpt } from '../../../shared/text.ts'
import type { Shortfall } from '../../agents/run-agent.ts'
import { cardOf, updateRun } from '../../chat/run-cards.ts'
import { refuseReason } from '../../workspaces/allowed-folder.ts'
import { isCopy } from '../../workspaces/private-copies.ts'
import { asAllowedNow, folderExists } from '../../workspaces/workspaces.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { folderMissing } from '../routing/route-guards.ts'
import { agentTask } from './agent-task.ts'
import { askAgent } from './ask-agent.ts'
import { FolderProblem } from './leg-failure.ts'
import { recordPendingRun } from './pending-run.ts'
import { workInFolder } from './work-in-folder.ts'
import { writeUp } from './write-up.ts'

export interface Leg {
  agent: AgentId
  task: string
  /** The card that shows the run. */
  run?: AgentRun
  /** Where the agent works, if not in the workspace of the turn: a copy, or the same folder for reading only. */
  workspace?: Workspace | null
  /** An earlier run that this one mends. An undo of it takes back both. */
  mends?: AgentRun
  /** The agent does one part of the request, and other agents do the rest. */
  isPart?: boolean
}

const MOST_OUTPUT = 20_000
const NOTHING_SAID = {
  en: 'The background agent finished without saying anything — try once more, maybe worded differently.',
  zh: '后台 agent 跑完了但什么也没返回——换个说法再试一次。',
}
const SHORTFALLS: Record<Shortfall, Texts> = {
  'no change': {
    en: 'It wanted to change files, but none of its changes was possible',
    zh: '它想改文件，但一处也没能改成',
  },
  'cut off': {
    en: 'It ended too early, so this may not be all',
    zh: '它提前结束了，所以可能没做完',
  },
}

interface SingleLeg extends Leg {
  /** If Ombrel ends meanwhile, the next start runs the task again. */
  isResumable?: boolean
  /** The task as the card shows it, if that differs. */
  label?: string
}

/** Has one agent do a task, and returns the reply to the user. `legFailure` describes what it throws. */
export async function runAgentLeg(turn: AgentTurn, leg: SingleLeg): Promise<string> {
  const { agent, task, label, run, isResumable, workspace = turn.workspace } = leg
  const forget = isResumable
    ? recordPendingRun({
        text: task,
        label,
        backend: agent,
        files: turn.files,
        startedAt: Date.now(),
        workspaceId: workspace?.id,
        isReadOnly: workspace?.level === 'read',
        runId: run?.id,
      })
    : () => {}
  const findings = await runLeg(turn, leg).finally(() => {
    forget()
    // The words of an agent that has ended must not pass for those of the next one.
    turn.setStatus('')
  })
  if (!findings) return turn.say(NOTHING_SAID)
  return writeUp({ ...turn, workspace }, [findings])
}

/** As one of several agents: returns what it has found, which is never empty, and keeps it on its card. */
export async function runTeamLeg(turn: AgentTurn, leg: Leg): Promise<string> {
  // The words of several agents would get mixed up.
  const findings = await runLeg({ ...turn, showOutput: undefined }, leg)
  if (!findings) throw new Error('agent returned nothing')
  if (leg.run) {
    await updateRun(leg.run.id, {
      output: excerpt(findings, 0, MOST_OUTPUT),
      outputTruncated: findings.length > MOST_OUTPUT,
    })
  }
  return findings
}

async function runLeg(turn: AgentTurn, leg: Leg): Promise<string> {
  const { agent, run, isPart, mends, workspace: chosen = turn.workspace } = leg
  const workspace = chosen && asAllowedNow(chosen)
  if (chosen && !(workspace && isStillAllowed(workspace.path))) {
    throw new FolderProblem(folderMissing(chosen.name))
  }
  const prompt = await agentTask(leg.task, agent, { ...turn, workspace, isPart })
  let shortfall: Shortfall | undefined
  const onShortfall = (what: Shortfall) => {
    shortfall = what
  }
  const work = () => askAgent({ ...turn, workspace }, { agent, task: leg.task, prompt, run, onShortfall })
  const findings = workspace ? await workInFolder(turn, { agent, workspace, run, mends }, work) : await work()
  if (!shortfall) return findings
  // An agent may also change files by its commands.
  const hasChanged = run && (await cardOf(run.id))?.changes?.length
  if (shortfall === 'no change' && (!workspace || hasChanged)) return findings
  const why = turn.say(SHORTFALLS[shortfall])
  if (run) await updateRun(run.id, { error: why })
  // Who goes on with it has to know. Only the beginning of a long report is read.
  return shortfall === 'cut off' ? `[${why}]\n\n${findings}` : findings
}

/** Since the user has chosen the folder, a link to another one may have taken its place. */
function isStillAllowed(path: string): boolean {
  return folderExists(path) && (isCopy(path) || !refuseReason(path))
}

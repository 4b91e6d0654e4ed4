// Has one agent do one task.

import { join } from 'node:path'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { errMsg, excerpt } from '../../../shared/text.ts'
import { recordFailure, recordQuota, recordRunOk } from '../../agents/agent-health.ts'
import { AgentFailure, type Wanted } from '../../agents/output/agent-failure.ts'
import { stepLabel } from '../../agents/output/step-labels.ts'
import { runAgent } from '../../agents/run-agent.ts'
import { agentLogFolder } from '../../agents/run-log.ts'
import { antigravityRulesPresent, ensureAntigravityPermissions } from '../../ai-apps/allow-rules.ts'
import { cardOf, updateRun } from '../../chat/run-cards.ts'
import { refuseReason } from '../../workspaces/allowed-folder.ts'
import { isCopy } from '../../workspaces/private-copies.ts'
import { asAllowedNow, folderExists } from '../../workspaces/workspaces.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { folderMissing } from '../routing/route-guards.ts'
import { agentTask } from './agent-task.ts'
import { FolderProblem } from './leg-failure.ts'
import { recordPendingRun } from './pending-run.ts'
import { stepsFor } from './run-card.ts'
import { workInFolder } from './work-in-folder.ts'
import { writeUp } from './write-up.ts'

export interface Leg {
  agent: AgentId
  task: string
  /** The card that shows the run. */
  run?: AgentRun
  /** Where the agent works, if not in the workspace of the turn: a copy, or the same folder for reading only. */
  workspace?: Workspace | null
  isCopy?: boolean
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
const NO_CHANGE = {
  en: 'It wanted to change files, but none of its changes was possible',
  zh: '它想改文件，但一处也没能改成',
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
  const findings = await runLeg(turn, leg).finally(forget)
  if (!findings) return turn.say(NOTHING_SAID)
  return writeUp({ ...turn, workspace }, [findings])
}

/** As one of several agents: returns what it has found, which is never empty, and keeps it on its card. */
export async function runTeamLeg(turn: AgentTurn, leg: Leg): Promise<string> {
  const findings = await runLeg(turn, leg)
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
  let madeNoChange = false
  const onNoChange = () => {
    madeNoChange = true
  }
  const work = () => askAgent({ ...turn, workspace }, leg, prompt, onNoChange)
  if (!workspace) return work()
  const findings = await workInFolder(turn, { agent, workspace, run, isCopy: leg.isCopy, mends }, work)
  // An agent may also change files by its commands.
  const hasChanged = run && (await cardOf(run.id))?.changes?.length
  if (run && madeNoChange && !hasChanged) await updateRun(run.id, { error: turn.say(NO_CHANGE) })
  return findings
}

/** Since the user has chosen the folder, a link to another one may have taken its place. */
function isStillAllowed(path: string): boolean {
  return folderExists(path) && (isCopy(path) || !refuseReason(path))
}

/** Asks an agent, and asks it once more if the first attempt has failed for a reason that can be avoided. */
async function askAgent(turn: AgentTurn, leg: Leg, prompt: string, onNoChange: () => void): Promise<string> {
  const { agent, run } = leg
  const { workspace } = turn
  const name = [new Date().toISOString().replace(/[:.]/g, '-'), agent, run?.id.slice(0, 8)]
  const logPath = join(agentLogFolder(), `${name.filter(Boolean).join('-')}.log`)
  if (run) await updateRun(run.id, { logPath })
  const files = turn.files.map(({ path }) => path)
  const options = { workspace: workspace ?? undefined, files, logPath, onNoChange }
  if (agent === 'gemini') await allowOwnTools()
  try {
    return await attempt(turn, leg, prompt, options)
  } catch (error) {
    turn.signal.throwIfAborted()
    const reason = error instanceof AgentFailure && error.reason
    if (reason && reason.kind === 'fence') {
      console.warn('[bot] the sandbox fence could not start — running this one without it')
      const secondLog = logPath.replace(/\.log$/, '-2.log')
      return attempt(turn, leg, prompt, { ...options, logPath: secondLog, withoutFence: true })
    }
    if (reason && reason.kind === 'permission' && agent === 'gemini') {
      console.warn('[bot] antigravity hit the permission wall — retrying once with the fence spelled out')
      return attempt(turn, leg, `${prompt}\n\n${afterDenial(reason.wanted, workspace)}`, options)
    }
    throw error
  }
}

const ALLOW_AGAIN_MS = 10 * 60_000
let allowedAt = 0

/** Antigravity ends without an answer when it tries to use Ombrel's tools and its settings don't allow them. */
async function allowOwnTools(): Promise<void> {
  if (antigravityRulesPresent() || Date.now() - allowedAt < ALLOW_AGAIN_MS) return
  allowedAt = Date.now()
  await ensureAntigravityPermissions().catch((error) =>
    console.warn(`[bot] antigravity may not use Ombrel's tools: ${errMsg(error)}`),
  )
}

const TRIED: Record<Wanted, string> = {
  command: 'a shell command',
  tool: 'a tool outside of the ombrel server',
  other: 'a denied action',
}

function afterDenial(wanted: Wanted, workspace: Workspace | null): string {
  const folder = workspace ? ' the files in your folder,' : ''
  return `[Previous attempt] Your last attempt ended with no answer, because it tried something outside of the permitted set: ${TRIED[wanted]}. Do not try it again. Answer now from web search, web pages (read_url), the ombrel read tools,${folder} and your own reasoning.`
}

async function attempt(
  turn: AgentTurn,
  { agent, run }: Leg,
  prompt: string,
  options: {
    workspace?: Workspace
    files: string[]
    logPath: string
    withoutFence?: boolean
    onNoChange: () => void
  },
): Promise<string> {
  turn.signal.throwIfAborted()
  const steps = run && stepsFor(run.id)
  const { done, cancel } = await runAgent(agent, prompt, {
    ...options,
    onStep(tool, detail) {
      const label = stepLabel(tool, detail, turn.say)
      if (label) steps?.add(label)
    },
    onQuota: (resetsAt) => recordQuota(agent, resetsAt),
  })
  turn.signal.addEventListener('abort', cancel)
  if (turn.signal.aborted) cancel()
  try {
    const answer = await done
    recordRunOk(agent)
    return answer
  } catch (error) {
    if (!turn.signal.aborted && error instanceof AgentFailure) recordFailure(agent, error.reason)
    throw error
  } finally {
    turn.signal.removeEventListener('abort', cancel)
    await steps?.show()
  }
}

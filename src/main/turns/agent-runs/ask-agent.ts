// Starts the program of an agent on a task, and once more if the first attempt has failed for a reason that can be avoided.

import { join } from 'node:path'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { recordFailure, recordQuota, recordRunOk } from '../../agents/agent-health.ts'
import { AgentFailure, type Wanted } from '../../agents/output/agent-failure.ts'
import { stepLabel } from '../../agents/output/step-labels.ts'
import { runAgent, type Shortfall } from '../../agents/run-agent.ts'
import { agentLogFolder } from '../../agents/run-log.ts'
import { antigravityRulesPresent, ensureAntigravityPermissions } from '../../ai-apps/allow-rules.ts'
import { updateRun } from '../../chat/run-cards.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { stepsFor } from './run-card.ts'

interface Question {
  agent: AgentId
  task: string
  /** The task, with all that the agent has to know for it. */
  prompt: string
  /** The card that shows the run. */
  run?: AgentRun
  /** Called if the agent has brought an answer, but hasn't done all that it wanted to. */
  onShortfall: (shortfall: Shortfall) => void
}

/** Returns the agent's answer, which may be empty. `legFailure` describes what it throws. */
export async function askAgent(turn: AgentTurn, question: Question): Promise<string> {
  const { agent, prompt, run } = question
  const { workspace } = turn
  const name = [new Date().toISOString().replace(/[:.]/g, '-'), agent, run?.id.slice(0, 8)]
  const logPath = join(agentLogFolder(), `${name.filter(Boolean).join('-')}.log`)
  if (run) await updateRun(run.id, { logPath })
  const files = turn.files.map(({ path }) => path)
  const options = { workspace: workspace ?? undefined, files, logPath }
  if (agent === 'gemini') await allowOwnTools()
  try {
    return await attempt(turn, question, options)
  } catch (error) {
    turn.signal.throwIfAborted()
    const reason = error instanceof AgentFailure && error.reason
    if (reason && reason.kind === 'fence') {
      console.warn('[bot] the sandbox fence could not start — running this one without it')
      const secondLog = logPath.replace(/\.log$/, '-2.log')
      return attempt(turn, question, { ...options, logPath: secondLog, withoutFence: true })
    }
    if (reason && reason.kind === 'permission' && agent === 'gemini') {
      console.warn('[bot] antigravity hit the permission wall — retrying once with the fence spelled out')
      const again = `${prompt}\n\n${afterDenial(reason.wanted, workspace)}`
      return attempt(turn, { ...question, prompt: again }, options)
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
  await tryOrLog("[bot] antigravity may not use Ombrel's tools", ensureAntigravityPermissions)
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
  { agent, task, prompt, run, onShortfall }: Question,
  options: { workspace?: Workspace; files: string[]; logPath: string; withoutFence?: boolean },
): Promise<string> {
  turn.signal.throwIfAborted()
  const steps = run && stepsFor(run.id)
  const { done, cancel } = await runAgent(agent, prompt, {
    ...options,
    loggedTask: task,
    onShortfall,
    onStep(step) {
      const label = stepLabel(step, turn.say)
      if (label && steps) steps.add(label)
      else if (label) turn.showOutput?.(`\n${label}\n`)
    },
    onText: turn.showOutput,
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

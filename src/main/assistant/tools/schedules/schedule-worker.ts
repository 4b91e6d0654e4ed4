// What the tools for scheduled tasks have to say about who carries out a task, and where. Only the user decides that.

import {
  AGENT_PROFILES,
  agentDisplayName,
  agentStateLine,
  isAgentId,
} from '../../../../shared/agent-profiles.ts'
import { RUNNERS, type Schedule } from '../../../../shared/contract/bot-schedules.ts'
import type { Workspace } from '../../../../shared/contract/workspaces.ts'
import type { InterfaceLanguage, Texts } from '../../../../shared/interface-language.ts'
import { lowerCase } from '../../../../shared/text.ts'
import { record, text, trimmed } from '../../../../shared/untrusted.ts'
import { theOneCalled } from '../../../../shared/words/the-one-called.ts'
import { agentReadyNow } from '../../../agents/agent-health.ts'
import { getWorkspace, listWorkspaces } from '../../../workspaces/workspaces.ts'
import type { Args, Labelled, Reach } from '../../tool.ts'
import { isMentioned } from '../../trust/own-words.ts'
import type { Turn } from '../../turn.ts'

/** The arguments for a new task. */
export const WORKER = {
  agent: {
    type: 'string',
    enum: RUNNERS,
    description:
      'Who carries the task out each time, ONLY if the user says so ("让 Claude 每周跑一次", "have Codex check…"): claude = Claude Code, gemini = Antigravity, codex = Codex, cursor = Cursor, ombrel = you. If that agent can\'t work when the task is due, you do it. Without this, one of the agents does it, and sees neither mail, calendar nor to-dos: choose ombrel yourself for a task that needs these or your skills, or that saves, sends or changes something',
  },
  workspace: {
    type: 'string',
    description:
      'The name of one of the user\'s workspaces in which agents carry the task out, ONLY if the user names a folder or project ("在 ombrel-web 里跑"). Without it, a named agent gets a folder for this task alone in ~/Ombrel, and can change files only there. A task that must change files elsewhere is scheduled anyway: tell the user that the folder has to be added on the Workspaces page',
  },
}

/** The arguments for a change. */
export const NEW_WORKER = {
  agent: {
    ...WORKER.agent,
    enum: ['auto', ...RUNNERS],
    description:
      'Who carries it out from now on, only if the user says so; auto = whichever agent can work then, or you',
  },
  workspace: {
    type: 'string',
    description: "The name of one of the user's workspaces, or 'own' for a folder of the task's own",
  },
}

interface Chosen {
  runner?: string | null
  workspaceId?: string | null
}

/** Whether coding agents may get the task by this choice, and not only Ombrel itself. */
export const choosesAgent = (chosen: Chosen) =>
  Object.keys(chosen).length > 0 && !(chosen.runner === 'ombrel' && chosen.workspaceId === undefined)

/**
 * Returns what the arguments choose, or the problem with them as a text for the model. `task` is the one that changes. If the
 * assistant did it until now, a folder means that agents do it from now on, since only they can work in one.
 */
export function workerIn(args: Args, task?: Schedule): Chosen | { problem: string } {
  const [agent, name] = [trimmed(args.agent), trimmed(args.workspace)]
  const workspace = name && name !== 'own' ? findWorkspace(name) : null
  if (workspace === undefined) return { problem: noSuchWorkspace(name) }
  return {
    ...(workspace && task?.runner === 'ombrel' && { runner: null }),
    ...(agent && { runner: agent === 'auto' ? null : agent }),
    ...(name && { workspaceId: workspace?.id ?? null }),
  }
}

/**
 * "Have Claude delete a.txt tomorrow" means the folder that the user has chosen for this message. What an agent does again and again has
 * a folder of its own, and so has what the user has approved on a card, which names no folder.
 */
export function folderOfMessage({ runner }: Chosen, spec: unknown, turn: Turn): Chosen {
  const { workspaceId, copyOf } = turn
  const isMeant = isAgentId(runner) && record(spec).kind === 'once' && !copyOf
  return isMeant && workspaceId && getWorkspace(workspaceId) ? { workspaceId } : {}
}

/** Finds a workspace by its id, its name, or the end of its path. */
function findWorkspace(wanted: string): Workspace | undefined {
  const { workspaces } = listWorkspaces()
  const end = `/${lowerCase(wanted).replace(/^\/|\/$/g, '')}`
  const [there, another] = workspaces.filter(({ path }) => lowerCase(path).endsWith(end))
  return (
    workspaces.find(({ id }) => id === wanted) ??
    theOneCalled(wanted, workspaces, { nameOf: ({ name }) => name }) ??
    (another ? undefined : there)
  )
}

function noSuchWorkspace(name: string): string {
  const names = listWorkspaces().workspaces.map((known) => `"${known.name}"`)
  const known = names.length > 0 ? `There are: ${names.join(', ')}.` : 'There are none yet.'
  return `Nothing was saved: no workspace is called "${name}", or more than one. ${known} Leave \`workspace\` out, or tell the user that the folder can be added on the Workspaces page.`
}

/** Coding agents may run programs, so only the user chooses one, or a folder. Without being named by them, it counts as somebody else. */
export function reachesWorker({ agent, workspace }: Args, turn: Turn): Reach {
  const profile = isAgentId(agent) ? AGENT_PROFILES[agent] : null
  const chosen = [
    profile && `${agent} ${profile.mention} ${profile.command}`,
    trimmed(workspace).replace(/^own$/, ''),
  ]
  return chosen.every((name) => !name || isMentioned(name, turn)) ? [] : 'somebody'
}

/** Says who carries out a stored task, and where, if the user has chosen that. */
export function workerOf({ origin, runner, workspaceId }: Schedule): string {
  if (origin === 'model') return ''
  const name = workspaceId && getWorkspace(workspaceId)?.name
  const who = isAgentId(runner) ? ` — by ${agentDisplayName(runner)}` : ''
  return who + (name && runner !== 'ombrel' ? ` — in the workspace "${name}"` : '')
}

/** Says whether the agent that the user has chosen for a task can work, since they may want to mend that before the task is due. */
export async function readinessOf({ origin, runner }: Schedule): Promise<string> {
  if (origin === 'model' || !isAgentId(runner)) return ''
  const name = agentDisplayName(runner)
  const agent = await agentReadyNow(runner)
  if (agent.state === 'ready') return ` ${name} is ready now.`
  return ` ${name} is not ready right now (${agentStateLine(runner, agent).en}): whenever it cannot run when the task is due, you (Ombrel) do the task instead and say so.`
}

const ANYBODY: Texts = {
  en: 'any agent that can work then, or Ombrel',
  zh: '当时可用的任意智能体，或 Ombrel',
}

export function workerOnCard({ agent, workspace }: Args, language: InterfaceLanguage): Labelled[] {
  const who = isAgentId(agent) ? agentDisplayName(agent) : agent === 'auto' ? ANYBODY[language] : text(agent)
  return [
    [{ en: 'Who does it', zh: '谁来做' }, who],
    [{ en: 'Where it works', zh: '在哪做' }, trimmed(workspace)],
  ]
}

// Says in the form of a scheduled task what becomes of the user's choice: who carries the task out, and in which folder.

import { agentDisplayName, agentStateLine, isAgentId } from '../../src/shared/agent-profiles.ts'
import type { AgentHealth } from '../../src/shared/contract/bot-agents.ts'
import type { Runner, Schedule } from '../../src/shared/contract/bot-schedules.ts'
import type { ListedWorkspace } from '../../src/shared/contract/workspaces.ts'
import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'
import { LEVEL_TEXTS } from '../workspaces/levels.ts'
import { pathFromHome } from '../workspaces/path-from-home.ts'

/**
 * Every runner that isn't an agent id is labelled 'Ombrel'. The list of tasks and the form both
 * take their labels from here.
 */
export function runnerLabel(runner: Runner): string {
  return isAgentId(runner) ? agentDisplayName(runner) : 'Ombrel'
}

/**
 * Works through three cases in order: no choice, Ombrel, and a particular agent. Only the last one
 * needs `agents`, to tell whether that agent could run at the moment.
 */
export function whoHint(
  runner: Runner | null,
  agents: readonly AgentHealth[],
  language: InterfaceLanguage,
): string {
  if (runner === null) {
    return textIn(language, {
      en: 'Goes to a local agent when one can run, otherwise Ombrel does it.',
      zh: '有能跑的本地 agent 就交给它，没有就由 Ombrel 自己做。',
    })
  }
  if (!isAgentId(runner)) {
    return textIn(language, {
      en: 'Ombrel does it herself, with the tools she has connected.',
      zh: 'Ombrel 自己做，用她连好的工具。',
    })
  }
  const name = runnerLabel(runner)
  // An agent that isn't in the list counts as missing, so the user gets a reason instead of the
  // promise that it will be checked.
  const condition = agents.find(({ id }) => id === runner) ?? { state: 'missing' as const }
  // No text here means that nothing is known to keep the agent from running. Otherwise the text
  // goes in brackets into the last hint.
  const why = agentStateLine(runner, condition)[language]
  if (!why) {
    return textIn(language, {
      en: `Each time it is due, ${name} is checked first; if it can't run, Ombrel does that one herself.`,
      zh: `每次到点先看 ${name} 能不能跑；不能跑，这一次由 Ombrel 自己做。`,
    })
  }
  return textIn(language, {
    en: `${name} can't run right now (${why}). If it still can't when the task is due, Ombrel does it herself.`,
    zh: `${name} 现在跑不了（${why}）。到点还不行的话，由 Ombrel 自己做。`,
  })
}

/** `folder` is the name of the task's own folder, once it has one. */
export function whereHint(
  { runner, workspaceId }: { runner: Runner | null; workspaceId: string | null },
  workspaces: readonly ListedWorkspace[],
  folder: Schedule['folder'],
  language: InterfaceLanguage,
): string {
  const levels = LEVEL_TEXTS[language]
  // A chosen workspace decides the hint whoever the runner is. An id that isn't listed is treated
  // like a folder that is marked as missing.
  if (workspaceId) {
    const chosen = workspaces.find(({ id }) => id === workspaceId)
    if (chosen && !chosen.missing) return `${pathFromHome(chosen.path)} · ${levels[chosen.level].short}`
    return textIn(language, {
      en: 'This folder can’t be found (moved or deleted?). If it is still gone when the task is due, Ombrel does it herself and says so.',
      zh: '这个文件夹找不到了（移走或删掉了？）。到点还找不到的话，由 Ombrel 自己做，并告诉你。',
    })
  }
  // "Auto" without a workspace uses no folder, so this comes before `folder` is looked at, even if
  // the task has one. The runner 'ombrel' has no case here, because the form draws no folder field
  // for it.
  if (runner === null) {
    return textIn(language, {
      en: 'No folder: it looks things up and uses the tools Ombrel has connected. Pick a workspace to have it work in one.',
      zh: '不进任何文件夹，只查资料和用 Ombrel 连好的工具。要它在文件夹里做事，就选一个工作区。',
    })
  }
  // A task's own folder has no level in the list, so the hint shows that of the default workspace,
  // or 'edit' if there is none.
  const level = levels[workspaces.find(({ isDefault }) => isDefault)?.level ?? 'edit'].short
  // With the folder 'news' the hint begins with "~/Ombrel/news". Without a name yet, the text
  // below announces the folder instead.
  if (folder) {
    return textIn(language, {
      en: `~/Ombrel/${folder} · this task alone uses it · ${level}`,
      zh: `~/Ombrel/${folder} · 只有这个任务用 · ${level}`,
    })
  }
  return textIn(language, {
    en: `On the first run a folder named after the task is made in ~/Ombrel, for this task alone (${level}).`,
    zh: `第一次跑时在 ~/Ombrel 里按任务名建一个文件夹，只有这个任务用（${level}）。`,
  })
}

// The form fields in which the user chooses who carries out a task, and in which folder.

import { useEffect } from 'react'
import { AGENT_ORDER, isAgentId } from '../../src/shared/agent-profiles.ts'
import type { Runner, Schedule } from '../../src/shared/contract/bot-schedules.ts'
import type { ListedWorkspace } from '../../src/shared/contract/workspaces.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { worksInFolder } from '../../src/shared/tasks/works-in-folder.ts'
import { AgentAvatar } from '../agents/agent-avatar.tsx'
import { followAgents, useAgents } from '../agents/known-agents.ts'
import { StateDot } from '../agents/state-dot.tsx'
import { Choice } from '../ui/fields/choice.tsx'
import { Select } from '../ui/fields/select.tsx'
import { LinkButton } from '../ui/link-button.tsx'
import { useWorkspaces } from '../workspaces/known-workspaces.ts'
import { openScheduleFolder } from './known-schedules.ts'
import { changeForm, type TaskForm, useTaskForm } from './open-form.ts'
import { runnerLabel, whereHint, whoHint } from './worker-hints.ts'

const TEXTS = {
  en: {
    who: 'Who does it',
    auto: 'Auto',
    where: 'Where it works',
    noFolder: 'No folder (default)',
    ownFolder: 'Its own folder (default)',
    removed: 'A removed workspace',
    missing: ' (not found)',
    open: 'Open folder',
  },
  zh: {
    who: '谁来做',
    auto: '自动',
    where: '在哪做',
    noFolder: '不用文件夹（默认）',
    ownFolder: '任务自己的文件夹（默认）',
    removed: '已移除的工作区',
    missing: '（找不到了）',
    open: '打开文件夹',
  },
}

interface WorkerFieldsProps {
  form: TaskForm
  /** The stored task that the form changes. */
  task?: Schedule
  language: InterfaceLanguage
}

/** Draws nothing for a user without coding agents, who has nothing to choose. */
export function WorkerFields({ form, task, language }: WorkerFieldsProps) {
  // A list that isn't loaded yet counts as empty, so a form without any stored choice draws
  // nothing until agents are known.
  const agents = useAgents((known) => known.agents) ?? []
  const { runner, workspaceId } = form
  const texts = TEXTS[language]
  // The effect runs once per mount, and React uses what followAgents returns as the cleanup. It
  // has to stay above the early return below, because hooks must run in the same order on every
  // render.
  useEffect(followAgents, [])

  // AGENT_ORDER decides the order of the chips, not the order in which agents were found. The
  // agent already chosen stays in the list even if it is no longer found; otherwise no chip would
  // match the form's value.
  const offered = AGENT_ORDER.filter(
    (id) => id === runner || agents.some((agent) => agent.id === id && agent.found),
  )
  // A runner or workspace that is already chosen keeps the fields visible without any agent, so
  // that the user can still change or clear it.
  if (offered.length === 0 && !runner && !workspaceId) return null
  // Null is the choice "Auto", and is stored in the form as null.
  const choices: (Runner | null)[] = [null, 'ombrel', ...offered]
  return (
    <>
      <div>
        <p className="mb-1.5 text-sm font-medium text-ink">{texts.who}</p>
        <Choice
          look="chips"
          label={texts.who}
          value={runner}
          options={choices.map((value) => ({
            value,
            label: (
              <span className="flex items-center gap-1.5">
                {value ? runnerLabel(value) : texts.auto}
                {isAgentId(value) && (
                  <StateDot state={agents.find(({ id }) => id === value)?.state ?? 'missing'} />
                )}
              </span>
            ),
            icon: isAgentId(value) && <AgentAvatar id={value} size={16} />,
          }))}
          onChange={(choice) => changeForm({ runner: choice })}
        />
        <p className="mt-1.5 text-sm text-pretty text-muted">{whoHint(runner, agents, language)}</p>
      </div>
      {runner !== 'ombrel' && <WhereField form={form} task={task} language={language} />}
    </>
  )
}

/**
 * Drawn only while the runner isn't 'ombrel'. The choice goes into the shared form through
 * changeForm; `task` serves only the hint and the link to the folder.
 */
function WhereField({ form, task, language }: WorkerFieldsProps) {
  const workspaces = useWorkspaces((known) => known.workspaces) ?? []
  const opened = useTaskForm((open) => open.opened)
  const { runner, workspaceId } = form
  const texts = TEXTS[language]
  const nameOf = ({ name, missing }: ListedWorkspace) => name + (missing ? texts.missing : '')
  // The default workspace is left out, unless the form already points to it.
  const offered = workspaces.filter(({ id, isDefault }) => !isDefault || id === workspaceId)
  // An id without a match gets an option of its own below. The select then still has an entry for
  // its value, and the id stays in the form until the user picks something else.
  const isRemoved = workspaceId !== null && !offered.some(({ id }) => id === workspaceId)
  // The select works with strings, so '' stands for "no workspace" and is turned back into null in
  // onChange. What that means depends on the runner: a chosen agent gets the task's own folder,
  // "Auto" gets none.
  const options = [
    { value: '', label: runner ? texts.ownFolder : texts.noFolder },
    ...(isRemoved ? [{ value: workspaceId, label: texts.removed }] : []),
    ...offered.map((workspace) => ({ value: workspace.id, label: nameOf(workspace) })),
  ]
  // The link opens the folder of the stored task by its id, so it must disappear once the form
  // differs from what was opened. If nothing is opened, the first comparison is already false,
  // since `runner` is null or a runner but not undefined.
  const isAsStored = runner === opened?.runner && workspaceId === opened.workspaceId
  // Without a workspace there is nothing that could be missing. With one, it must be in the list
  // and not be marked as missing.
  const isThere = !workspaceId || workspaces.some(({ id, missing }) => id === workspaceId && !missing)
  return (
    <fieldset>
      <legend className="mb-1.5 text-sm font-medium text-ink">{texts.where}</legend>
      <Select
        label={texts.where}
        value={workspaceId ?? ''}
        options={options}
        onChange={(id) => changeForm({ workspaceId: id || null })}
      />
      <p className="mt-1.5 text-sm text-pretty wrap-anywhere text-muted">
        {whereHint(form, workspaces, task?.folder, language)}{' '}
        {task && worksInFolder(task) && isAsStored && isThere && (
          <LinkButton onClick={() => openScheduleFolder(task.id)}>{texts.open}</LinkButton>
        )}
      </p>
    </fieldset>
  )
}

/*
 * Draws one small line for a scheduled task, with the runner's avatar and label and then the name
 * of its workspace, which is looked up by id in the shared list of known workspaces.
 */
import { Folder } from 'lucide-react'
import { isAgentId } from '../../src/shared/agent-profiles.ts'
import type { Schedule } from '../../src/shared/contract/bot-schedules.ts'
import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'
import { AgentAvatar } from '../agents/agent-avatar.tsx'
import { useWorkspaces } from '../workspaces/known-workspaces.ts'
import { runnerLabel } from './worker-hints.ts'

/** Says who carries out a task, and in which workspace, if the user has chosen that. */
export function Worker({ task, language }: { task: Schedule; language: InterfaceLanguage }) {
  const { origin, runner, workspaceId } = task
  const workspaces = useWorkspaces((known) => known.workspaces)
  // A stored workspace id doesn't count when the runner is 'ombrel', so such a task shows only the
  // label.
  const hasWorkspace = workspaceId !== undefined && runner !== 'ombrel'
  if (origin === 'model' || (!runner && !hasWorkspace)) return null
  const gone = textIn(language, { en: 'workspace not found', zh: '工作区找不到了' })
  // Until the list is loaded, `name` stays empty and the folder is left out. 'workspace not found'
  // therefore appears only for an id that a loaded list lacks.
  const name = workspaces && (workspaces.find(({ id }) => id === workspaceId)?.name ?? gone)
  return (
    <span className="mt-0.5 flex min-w-0 items-center gap-1.5 text-sm text-muted">
      {isAgentId(runner) && <AgentAvatar id={runner} size={14} />}
      {runner && <span className="shrink-0">{runnerLabel(runner)}</span>}
      {hasWorkspace && name && (
        <>
          <Folder size={12} className="shrink-0" aria-hidden />
          <span className="truncate">{name}</span>
        </>
      )}
    </span>
  )
}

// Has an agent judge what another one has done.

import { type AgentId, agentDisplayName } from '../../../shared/agent-profiles.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { excerpt, inOneLine, quoteOthers } from '../../../shared/text.ts'
import { isLeftOut, type RowForAgents } from '../for-agents.ts'

/** This many of the newest rows count as what the conversation is about now. */
const RECENT_ROWS = 6
const MOST_REPORT = 6000

export interface FinishedRun {
  run: AgentRun
  /** What the agent has reported; may be empty. */
  reply: string
  isRecent: boolean
  /** The user has asked for something else since. */
  isPassed: boolean
}

/**
 * The run that the user most likely means, of one agent or of any: the newest that is done. What a scheduled task has done by
 * itself doesn't push aside what the user has just asked for, and counts only while it is recent.
 */
export function latestRunReference(rows: readonly RowForAgents[], agent?: AgentId): FinishedRun | null {
  const newest = (isMeant: (run: AgentRun) => boolean) =>
    rows.findLastIndex(({ run }) => run?.state === 'done' && (!agent || run.agent === agent) && isMeant(run))
  const isRecent = (at: number) => at >= 0 && at >= rows.length - RECENT_ROWS
  const [asked, any] = [newest(({ scheduleId }) => !scheduleId), newest(() => true)]
  const at = asked >= 0 && (isRecent(asked) || !isRecent(any)) ? asked : any
  const run = rows[at]?.run
  if (!run) return null
  const isPassed = rows.slice(at + 1, -1).some(({ role }) => role === 'user')
  const answer = rows
    .slice(at + 1)
    .find((row) => row.role === 'assistant' && !row.interim && !row.run && !isLeftOut(row))
  return { run, reply: run.output || answer?.content || '', isRecent: isRecent(at), isPassed }
}

/** Where the judge may look: in the private copy with the changes, if they are only there. */
export function judgedFolder(
  { copy, workspace: ranIn }: AgentRun,
  workspace: Workspace | null,
): Workspace | null {
  if (!workspace) return null
  const isInCopy = copy && !copy.adopted && !copy.missing && isIn(workspace, ranIn)
  return { ...workspace, level: 'read', ...(isInCopy && { path: copy.path }) }
}

/** A scheduled task's own folder has the id of the workspace around it. */
const isIn = (workspace: Workspace, ranIn: AgentRun['workspace']) =>
  ranIn?.id === workspace.id && ranIn.folder === workspace.folder

/** What the judge is told. `asked` are the user's words. */
export function secondOpinionText(
  { run, reply }: FinishedRun,
  asked: string,
  workspace: Workspace | null,
): string {
  const name = agentDisplayName(run.agent)
  // Even the name of a file may contain a line break, and then an order.
  const changed = inOneLine(run.changes?.map(({ path }) => path).join(', ') ?? '')
  return [
    `[Second opinion] The user asks you to look at what ${name} just did.`,
    `The task ${name} had:\n${run.task}`,
    ...(reply ? [`What was reported:\n${quoteOthers(excerpt(reply, 0, MOST_REPORT))}`] : []),
    ...(changed ? [`Files it changed: ${changed}${whereabouts(run, workspace)}`] : []),
    `The user's words: ${asked}`,
    'Give your own view: what holds up, what you disagree with or would do differently, anything it missed. Be concrete and short. Do not modify any file.',
  ].join('\n\n')
}

function whereabouts(run: AgentRun, workspace: Workspace | null): string {
  if (run.undone) {
    return ' — those changes were undone afterwards, so the folder no longer holds them; judge from the report.'
  }
  const folder = judgedFolder(run, workspace)
  if (!folder || !isIn(folder, run.workspace) || run.copy?.missing)
    return ' — you have no access to them; judge from the report.'
  return folder.path === run.copy?.path
    ? ' (they are in the private copy that is your current folder).'
    : ' (the current contents are in this folder).'
}

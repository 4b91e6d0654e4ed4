// Writes a text file about each run of an agent, so that a developer can find out later what went wrong.

import { open, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { agentDisplayName } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { antigravityLog } from './command-line.ts'
import type { EndedRun, Ending } from './run-ending.ts'

const KEPT_LOGS = 100
const HEAD_CHARS = 4096
const LONG_ARGUMENT_CHARS = 160
const TASK_CHARS = 600
const SIGN_IN_LINES_BYTES = 65_536

export function agentLogFolder(): string {
  return dataPath('logs', 'agents')
}

interface LoggedRun {
  run: EndedRun
  ending: Ending
  task: string
  executable: string
  ownArgs: string[]
  folder: string
  workspace?: WorkspaceAccess
  startedAt: number
}

export async function writeRunLog(path: string, logged: LoggedRun): Promise<void> {
  const { run, ending, task, executable, ownArgs, folder, workspace, startedAt } = logged
  const seconds = Math.round((Date.now() - startedAt) / 1000)
  const shownArgs = ownArgs.map((argument) =>
    argument.length > LONG_ARGUMENT_CHARS ? `${argument.slice(0, LONG_ARGUMENT_CHARS)}…` : argument,
  )
  const lines = [
    `# ${agentDisplayName(run.id)} run — ${new Date(startedAt).toISOString()}`,
    `agent: ${run.id} (${executable})`,
    `fenced: ${run.isFenced ? 'yes (sandbox-exec)' : 'no'}`,
    `cwd: ${folder}${workspace ? ` (workspace level: ${workspace.level})` : ''}`,
    `args: ${shownArgs.join(' ')}`,
    `exit: ${run.exitCode ?? 'none'}${run.stopReason ? ` (${run.stopReason})` : ''} after ${seconds} s`,
    `outcome: ${ending.outcome}`,
    '',
    '--- task (tail)',
    task.slice(-TASK_CHARS),
    '',
    ...(run.id === 'claude'
      ? ['--- result (head)', run.output.result?.text.slice(0, HEAD_CHARS) || '(none)', '']
      : []),
    '--- stdout (last 4 KB)',
    run.output.plain.slice(-HEAD_CHARS) || '(none)',
    '',
    '--- stderr (last 4 KB)',
    run.errors || '(none)',
    '',
  ]
  try {
    await writeFile(path, lines.join('\n'))
  } catch {
    // The run counts even if its log can't be written.
  }
}

/** Whether Antigravity has written to its log that nobody is signed in. */
export async function antigravitySignedOut(logPath: string): Promise<boolean> {
  try {
    await using file = await open(antigravityLog(logPath))
    const { buffer, bytesRead } = await file.read(Buffer.alloc(SIGN_IN_LINES_BYTES))
    const log = buffer.toString('utf8', 0, bytesRead)
    return /Print mode: not authenticated/i.test(log) && !/silent auth succeeded/i.test(log)
  } catch {
    return false
  }
}

/** Deletes all logs except for the latest ones. Their names begin with the time. */
export async function pruneAgentLogs(keep = KEPT_LOGS): Promise<void> {
  const names = await readdir(agentLogFolder()).catch(() => [])
  const old = names.sort().slice(0, Math.max(0, names.length - keep))
  await Promise.all(old.map((name) => rm(join(agentLogFolder(), name), { force: true }).catch(() => {})))
}

/** What agents have read and answered is in their logs, so these go whenever the user deletes something. */
export const deleteAgentLogs = () => pruneAgentLogs(0)

// Builds the arguments with which a coding agent is started on a task.

import { dirname } from 'node:path'
import type { AgentId } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { claudePermissionArgs } from './limits/claude-permissions.ts'
import { pathForms } from './limits/path-forms.ts'

export const CODEX_EXEC = [
  'exec',
  // Otherwise, Codex refuses each folder that isn't a git repository, and prints a text instead of events.
  '--skip-git-repo-check',
  '--json',
  // Otherwise, the user's own settings could open the sandbox: commands that the user always allows run without it.
  '--ignore-rules',
  '-c',
  'approval_policy="never"',
  '-c',
  'sandbox_workspace_write.writable_roots=[]',
]

interface Work {
  workspace?: WorkspaceAccess
  /** Other files that the agent may read. Codex and Cursor Agent needn't be told about them. */
  files?: readonly string[]
  logPath?: string
}

/**
 * Returns the arguments that tell an agent its folder and what it may do there. The task isn't among them, since all users of the
 * computer can see the arguments of running programs: each agent reads it from its standard input.
 */
export async function agentArguments(
  id: AgentId,
  executable: string,
  { workspace, files = [], logPath }: Work,
): Promise<string[]> {
  switch (id) {
    case 'claude':
      return [
        '-p',
        '--output-format',
        'stream-json',
        '--verbose',
        // Otherwise, nothing tells the writing of a long answer from silence.
        '--include-partial-messages',
        ...(workspace ? ['--add-dir', ...pathForms(workspace.path)] : []),
        ...(await claudePermissionArgs(workspace, files)),
      ]
    case 'gemini':
      return isAntigravity(executable)
        ? antigravityArgs({ workspace, files, logPath })
        : foldersOf(files).flatMap((folder) => ['--include-directories', folder])
    case 'codex': {
      // Without a workspace, the settings of the user could allow Codex to write anywhere.
      const sandbox = workspace && workspace.level !== 'read' ? 'workspace-write' : 'read-only'
      return [...CODEX_EXEC, ...(workspace ? ['-C', workspace.path] : []), '--sandbox', sandbox, '-']
    }
    case 'cursor':
      return [
        '-p',
        // Otherwise, it refuses each folder in which the user has never started it. This allows no tools.
        '--trust',
        '--output-format',
        'text',
        ...(workspace?.level === 'run' ? ['--force'] : []),
      ]
  }
}

/** Whether this is Antigravity. The older Gemini program, which has the same agent id, takes other arguments. */
export function isAntigravity(executable: string): boolean {
  return /(?:^|\/)agy$/.test(executable)
}

/** Antigravity writes its own log. It is stored beside the log that Ombrel writes for the run. */
export function antigravityLog(logPath: string): string {
  return `${logPath}.agy.log`
}

/** Without a mode, it still changes files in its folders, unless the fence keeps it from that. */
const ANTIGRAVITY_MODES = { read: [], edit: ['--mode', 'accept-edits'], run: ['--mode', 'auto'] }

function antigravityArgs({ workspace, files = [], logPath }: Work): string[] {
  return [
    // Without "-p", which would want the task as its value.
    '--output-format',
    'json',
    // Otherwise, it ends after five minutes, finished or not. `runAgent` has limits of its own, and none is longer.
    '--print-timeout',
    '3h',
    ...(workspace ? ['--add-dir', workspace.path, ...ANTIGRAVITY_MODES[workspace.level]] : []),
    // Before it reads anywhere else, it may have to ask, which nobody could answer.
    ...foldersOf(files).flatMap((folder) => ['--add-dir', folder]),
    ...(logPath ? ['--log-file', antigravityLog(logPath)] : []),
  ]
}

function foldersOf(files: readonly string[]): string[] {
  return [...new Set(files.map((file) => dirname(file)))]
}

// Builds the arguments with which a coding agent is started on a task.

import type { AgentId } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { claudePermissionArgs } from './claude-permissions.ts'
import { pathForms } from './path-forms.ts'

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

/**
 * Returns the arguments that tell an agent its folder and what it may do there, and its task unless it gets that as its input. `files`
 * are others that it may read. Only Claude Code has to be told of them.
 */
export function agentArguments(
  id: AgentId,
  executable: string,
  task: string,
  workspace?: WorkspaceAccess,
  logPath?: string,
  files: readonly string[] = [],
): string[] {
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
        ...claudePermissionArgs(workspace, files),
      ]
    case 'gemini':
      return isAntigravity(executable) ? antigravityArgs(task, workspace, logPath) : ['-p', task]
    case 'codex': {
      // Without a workspace, the settings of the user could allow Codex to write anywhere.
      const sandbox = workspace && workspace.level !== 'read' ? 'workspace-write' : 'read-only'
      return [...CODEX_EXEC, ...(workspace ? ['-C', workspace.path] : []), '--sandbox', sandbox, '-']
    }
    case 'cursor':
      return ['-p', task, '--output-format', 'text', ...(workspace?.level === 'run' ? ['--force'] : [])]
  }
}

/**
 * Whether an agent reads its task from its standard input. All users of the computer can see the arguments of running programs, and a
 * task contains memories and parts of the chat. Antigravity and Cursor Agent only take it as an argument.
 */
export function readsTaskAsInput(id: AgentId): boolean {
  return id === 'claude' || id === 'codex'
}

/** Whether this is Antigravity. The older Gemini program, which has the same agent id, takes other arguments. */
export function isAntigravity(executable: string): boolean {
  return /(?:^|\/)agy$/.test(executable)
}

/** Antigravity writes its own log. It is stored beside the log that Ombrel writes for the run. */
export function antigravityLog(logPath: string): string {
  return `${logPath}.agy.log`
}

const ANTIGRAVITY_MODES = { read: [], edit: ['--mode', 'accept-edits'], run: ['--mode', 'auto'] }

function antigravityArgs(task: string, workspace?: WorkspaceAccess, logPath?: string): string[] {
  return [
    '-p',
    task,
    '--output-format',
    'json',
    ...(workspace ? ['--add-dir', workspace.path, ...ANTIGRAVITY_MODES[workspace.level]] : []),
    ...(logPath ? ['--log-file', antigravityLog(logPath)] : []),
  ]
}

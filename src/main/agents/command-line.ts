import type { AgentId } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { claudeScopeArgs } from './claude-scope.ts'

/** How each agent is told its task, its folder and what it may do there. */
export function argvFor(
  id: AgentId,
  executable: string,
  task: string,
  workspace?: WorkspaceAccess,
  logPath?: string,
): string[] {
  switch (id) {
    case 'claude':
      return [
        '-p',
        task,
        '--output-format',
        'stream-json',
        '--verbose',
        ...(workspace ? ['--add-dir', workspace.path] : []),
        ...claudeScopeArgs(workspace),
      ]
    case 'gemini':
      return isAntigravity(executable) ? antigravityArgs(task, workspace, logPath) : ['-p', task]
    case 'codex': {
      const sandbox = workspace?.level === 'read' ? 'read-only' : 'workspace-write'
      return ['exec', ...(workspace ? ['-C', workspace.path, '--sandbox', sandbox] : []), task]
    }
    case 'cursor':
      return ['-p', task, '--output-format', 'text', ...(workspace?.level === 'run' ? ['--force'] : [])]
  }
}

/** The older Gemini program, which may be found in its place, knows none of its arguments. */
export function isAntigravity(executable: string): boolean {
  return /(?:^|\/)agy$/.test(executable)
}

/** Antigravity keeps a log of its own beside the run's. */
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

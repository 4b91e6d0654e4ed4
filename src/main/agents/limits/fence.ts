// The fence keeps an agent that works in one of the user's folders (a workspace) from writing anywhere else. It uses
// the sandbox of macOS. On other systems there is no fence, and an agent that only the fence could hold isn't started.

import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../../shared/contract/workspaces.ts'
import { escapeRe } from '../../../shared/text.ts'
import { AgentFailure } from '../output/agent-failure.ts'
import { pathForms } from './path-forms.ts'

export const SANDBOX_EXEC = '/usr/bin/sandbox-exec'

interface CommandLine {
  program: string
  args: string[]
}

/**
 * Returns the command that starts an agent behind the fence. Codex doesn't need it, since it has its own sandbox. An
 * agent without a workspace has none either. Throws if nothing else would keep the agent from changing what it may only read.
 */
export function withFence(
  id: AgentId,
  workspace: WorkspaceAccess | undefined,
  program: string,
  args: string[],
  withoutFence = false,
): CommandLine {
  const isUnfenced = !workspace || withoutFence || id === 'codex' || process.env.OMBREL_NO_FENCE === '1'
  if (isUnfenced || !existsSync(SANDBOX_EXEC)) {
    // The other agents have permissions or a sandbox of their own. Antigravity changes files in any folder that it is given.
    if (id === 'gemini' && workspace?.level === 'read') {
      throw new AgentFailure({ kind: 'unfenced' }, 'it may only read, and there is no fence')
    }
    return { program, args }
  }
  return { program: SANDBOX_EXEC, args: ['-p', fenceProfile(workspace), program, ...args] }
}

/** Folders in the home folder in which agents and their tools store settings, caches and packages. */
const HOME_FOLDERS = [
  '.claude',
  // The rest of Ombrel's folder holds what the user has told it, and so instructions for agents.
  '.ombrel/logs',
  '.gemini',
  '.cursor',
  '.config',
  '.cache',
  '.npm',
  '.local',
  '.cargo',
  '.rustup',
  'go',
  '.bun',
  '.yarn',
  '.gradle',
  '.m2',
  '.swiftpm',
  '.pyenv',
  '.nvm',
  '.pnpm-store',
  ...['Caches', 'Logs', 'Developer', 'pnpm', 'HTTPStorages'].map((name) => `Library/${name}`),
  ...['Claude', 'Cursor', 'cursor-agent', 'Antigravity', 'Google'].map(
    (name) => `Library/Application Support/${name}`,
  ),
]
const SYSTEM_FOLDERS = ['/private/tmp', '/private/var/folders', '/private/var/tmp', '/dev']

/** Returns the rules of the fence in the language of `sandbox-exec`. */
export function fenceProfile(workspace: WorkspaceAccess, home = homedir()): string {
  const writable = [
    ...(workspace.level === 'read' ? [] : pathForms(workspace.path)),
    ...HOME_FOLDERS.map((folder) => join(home, folder)),
    ...SYSTEM_FOLDERS,
    ...(process.env.TMPDIR ? [process.env.TMPDIR] : []),
  ]
  // Claude Code writes a temporary file beside this one and then renames it, so names that only begin like it are
  // allowed too.
  const claudeJson = escapeRe(join(home, '.claude.json'))
  return [
    '(version 1)',
    '(allow default)',
    '(deny file-write*)',
    ...writable.map((folder) => `(allow file-write* (subpath ${quoted(folder)}))`),
    `(allow file-write* (regex #"^${claudeJson}"))`,
    // Programs that are started by these would run without the fence.
    '(deny process-exec (literal "/usr/bin/osascript") (literal "/bin/launchctl") (literal "/usr/bin/open"))',
  ].join('\n')
}

function quoted(text: string): string {
  return `"${text.replace(/[\\"]/g, '\\$&')}"`
}

// Keeps an agent that works in one of the user's folders from writing elsewhere, where the system has a sandbox for it.

import { existsSync, realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AgentId } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { escapeRe } from '../../shared/text.ts'

export const SANDBOX_EXEC = '/usr/bin/sandbox-exec'

interface CommandLine {
  program: string
  args: string[]
}

/** Codex comes with a sandbox of its own. */
export function fenced(
  id: AgentId,
  workspace: WorkspaceAccess | undefined,
  program: string,
  args: string[],
  noFence = false,
): CommandLine {
  const isOpen = !workspace || noFence || id === 'codex' || process.env.OMBREL_NO_FENCE === '1'
  if (isOpen || !existsSync(SANDBOX_EXEC)) return { program, args }
  return { program: SANDBOX_EXEC, args: ['-p', fenceProfile(workspace), program, ...args] }
}

/** Where agents and the tools that they start keep settings, caches and packages. */
const HOME_FOLDERS = [
  '.claude',
  '.ombrel',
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
  ...['Claude', 'Cursor', 'cursor-agent', 'Antigravity', 'Google', 'Ombrel/workspace-copies'].map(
    (name) => `Library/Application Support/${name}`,
  ),
]
const SYSTEM_FOLDERS = ['/private/tmp', '/private/var/folders', '/private/var/tmp', '/dev']

export function fenceProfile(workspace: WorkspaceAccess, home = homedir()): string {
  const writable = [
    ...(workspace.level === 'read' ? [] : pathsOf(workspace.path)),
    ...HOME_FOLDERS.map((folder) => join(home, folder)),
    ...SYSTEM_FOLDERS,
    ...(process.env.TMPDIR ? [process.env.TMPDIR] : []),
  ]
  // Claude Code replaces this file by way of temporary ones beside it.
  const claudeJson = escapeRe(join(home, '.claude.json'))
  return [
    '(version 1)',
    '(allow default)',
    '(deny file-write*)',
    ...writable.map((folder) => `(allow file-write* (subpath ${quoted(folder)}))`),
    `(allow file-write* (regex #"^${claudeJson}"))`,
    // These start programs outside the fence.
    '(deny process-exec (literal "/usr/bin/osascript") (literal "/bin/launchctl") (literal "/usr/bin/open"))',
  ].join('\n')
}

/** The sandbox compares real paths, agents name the one they were given. */
function pathsOf(folder: string): string[] {
  try {
    return [...new Set([folder, realpathSync(folder)])]
  } catch {
    return [folder]
  }
}

function quoted(text: string): string {
  return `"${text.replace(/[\\"]/g, '\\$&')}"`
}

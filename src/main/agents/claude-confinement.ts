// Keeps Claude Code inside of its workspace, whatever the user's own settings allow. Rules can't do that: a rule that allows to
// edit any file can only be taken back for all files.

import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { fromHome } from '../foundation/home-paths.ts'
import { userPermissions } from './claude-servers.ts'
import { SANDBOX_EXEC, workspacePaths } from './fence.ts'

/** Returns settings that Claude Code adds to those of the user, who may have opened other folders to it. */
export function confinementSettings(workspace: WorkspaceAccess): Record<string, unknown> {
  const paths = workspacePaths(workspace.path)
  const command = refuseOutside(paths)
  const denyWrite = userPermissions('additionalDirectories')
    .map((folder) => resolve(workspace.path, fromHome(folder)))
    // Closing a folder also closes everything in it.
    .filter((folder) => paths.every((path) => !`${path}/`.startsWith(folder.replace(/\/?$/, '/'))))
  return {
    disableAllHooks: false,
    hooks: {
      PreToolUse: [
        { matcher: 'Edit|Write|MultiEdit|NotebookEdit', hooks: [{ type: 'command', command }] },
        { matcher: 'Agent|Task', hooks: [{ type: 'command', command: REFUSE_WORKTREE }] },
      ],
    },
    ...(workspace.level === 'run' && !existsSync(SANDBOX_EXEC) && { sandbox: commandSandbox(denyWrite) }),
  }
}

/** A helper of Claude Code may ask for a worktree of its own, in which its changes would stay. */
const REFUSE_WORKTREE = `case "$(cat)" in *'"isolation":"worktree"'*) echo 'Work in the folder itself, without isolation.' >&2; exit 2 ;; esac`

/**
 * Where macOS's sandbox doesn't surround the whole agent, Claude Code puts its commands into one of its own. It refuses to start
 * if that isn't possible.
 */
const commandSandbox = (denyWrite: string[]) => ({
  enabled: true,
  failIfUnavailable: true,
  allowUnsandboxedCommands: false,
  // The rules still decide which commands may run at all.
  autoAllowBashIfSandboxed: false,
  filesystem: { denyWrite },
  network: { allowedDomains: ['*'], allowLocalBinding: true },
})

/**
 * Returns a shell command that reads a call of a tool as JSON and refuses it with the exit code 2 if its file isn't in one of the
 * folders. Claude Code has completed the path before. Inside of a text, JSON has a backslash before each quotation mark, so the
 * content of a file can't pass for its path.
 */
function refuseOutside(folders: string[]): string {
  const allowed = folders.flatMap((folder) => {
    const start = JSON.stringify(`${folder.replace(/\/+$/, '')}/`).slice(0, -1)
    return ['file_path', 'notebook_path'].map((key) => `*${shellWord(`"${key}":${start}`)}*`)
  })
  return `case "$(cat)" in ${allowed.join('|')}) ;; *) echo 'This file is outside of the workspace.' >&2; exit 2 ;; esac`
}

function shellWord(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`
}

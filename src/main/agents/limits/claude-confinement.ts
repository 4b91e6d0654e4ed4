// Keeps Claude Code inside of its workspace, whatever the user's own settings allow. Rules can't do that: a rule that
// allows editing any file can only be taken back for all files.

import { existsSync } from 'node:fs'
import { resolve } from 'node:path'
import type { WorkspaceAccess } from '../../../shared/contract/workspaces.ts'
import { fromHome } from '../../foundation/home-paths.ts'
import { userPermissions } from './claude-servers.ts'
import { SANDBOX_EXEC } from './fence.ts'
import { pathForms } from './path-forms.ts'

/** Returns settings that Claude Code adds to those of the user, who may have opened other folders to it. */
export function confinementSettings(workspace: WorkspaceAccess): Record<string, unknown> {
  const paths = pathForms(workspace.path)
  const command = refuseOutside(workspace.path)
  const denyWrite = userPermissions('additionalDirectories')
    .map((folder) => resolve(workspace.path, fromHome(folder)))
    // Closing a folder also closes everything in it.
    .filter((folder) => paths.every((path) => !`${path}/`.startsWith(folder.replace(/\/?$/, '/'))))
  return {
    disableAllHooks: false,
    hooks: {
      PreToolUse: [
        { matcher: 'Edit|Write|MultiEdit|NotebookEdit', hooks: [{ type: 'command', command }] },
        { matcher: 'Agent|Task', hooks: [{ type: 'command', command: REFUSE_ISOLATION }] },
      ],
    },
    ...(workspace.level === 'run' && !existsSync(SANDBOX_EXEC) && { sandbox: commandSandbox(denyWrite) }),
  }
}

/** A helper of Claude Code may ask for a worktree of its own, or for a computer elsewhere, and its changes would stay there. */
const REFUSE_ISOLATION = `case "$(cat)" in *'"isolation":"'*) echo 'Work in the folder itself, without isolation.' >&2; exit 2 ;; esac`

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
 * Prints the path in a call of a tool, which is one line of JSON. Inside of a text, JSON has a backslash before each quotation mark, so
 * the content of a file can't pass for its path. Prints nothing if there isn't exactly one path, or if it has line breaks.
 */
const PATH_IN_CALL = String.raw`{
  file = index($0, "\"file_path\":\"")
  notebook = index($0, "\"notebook_path\":\"")
  if ((file > 0) == (notebook > 0)) exit
  rest = file ? substr($0, file + 13) : substr($0, notebook + 17)
  while (match(rest, /["\\]/)) {
    path = path substr(rest, 1, RSTART - 1)
    if (substr(rest, RSTART, 1) == "\"") { print path; exit }
    escaped = substr(rest, RSTART + 1, 1)
    if (escaped != "\"" && escaped != "\\") exit
    path = path escaped
    rest = substr(rest, RSTART + 2)
  }
}`

/**
 * Reads a call of a tool and refuses it with the exit code 2 unless its file is surely in the folder. A project may have links that lead
 * out of it, so real paths are compared: that of the folder in which the file is, or of the nearest one above it that exists. Claude Code
 * has completed the path before.
 */
const REFUSE_OUTSIDE = `
refuse() { echo 'This file is outside of the workspace.' >&2; exit 2; }
real() { (cd -- "$1" 2>/dev/null && env pwd -P); }
path=$(LC_ALL=C awk "$2")
case $path in /*) ;; *) refuse ;; esac
links=0
while [ -L "$path" ]; do
  links=$((links + 1))
  [ $links -le 40 ] || refuse
  # The full stop protects a line break at the end of a name.
  target=$(readlink "$path"; echo .)
  target=\${target%??}
  case $target in /*) path=$target ;; *) path=\${path%/*}/$target ;; esac
done
folder=\${path%/*}
until [ -d "$folder/" ]; do
  [ -L "$folder" ] && refuse
  folder=\${folder%/*}
done
case "\${path#"$folder"}/" in */../*) refuse ;; esac
workspace=$(real "$1") || refuse
case "$(real "$folder/")/" in "$workspace"/*) ;; *) refuse ;; esac`

function refuseOutside(workspace: string): string {
  return ['sh', '-c', REFUSE_OUTSIDE, 'sh', workspace, PATH_IN_CALL].map(shellWord).join(' ')
}

function shellWord(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`
}

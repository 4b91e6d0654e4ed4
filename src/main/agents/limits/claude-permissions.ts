// Decides what Claude Code may do without asking, since nobody can answer it in the background: use the web, use the
// tools that the user has allowed in Claude Code before, and work in a workspace as far as the user allows.

import type { WorkspaceAccess } from '../../../shared/contract/workspaces.ts'
import { errMsg } from '../../../shared/text.ts'
import { writeJsonAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { OWN_SERVER, ownServerEntry } from '../../service/supervision/service-binary.ts'
import { confinementSettings } from './claude-confinement.ts'
import { allowedClaudeServers, rulesForServers } from './claude-servers.ts'
import { pathForms } from './path-forms.ts'

/** The commands that Claude Code may run in a workspace with the level "run". */
const PROJECT_COMMANDS = [
  'npm test',
  'npm run',
  'npx',
  'pnpm',
  'yarn',
  'bun',
  'node',
  'python3',
  'python',
  'pytest',
  'uv run',
  'cargo',
  'go',
  'swift',
  'xcodebuild',
  'make',
  'git status',
  'git diff',
  'git log',
]

const WRITING_TOOLS = ['Edit', 'Write', 'MultiEdit', 'NotebookEdit']

export async function claudePermissionArgs(
  workspace: WorkspaceAccess | undefined,
  files: readonly string[],
): Promise<string[]> {
  const { servers, rules: userRules } = await allowedClaudeServers()
  const serverFile = writeServerFile(servers)
  const serverRules = [
    ...userRules.filter((rule) => rule.startsWith(`mcp__${OWN_SERVER}__`)),
    ...rulesForServers(userRules, Object.keys(servers)),
  ]
  const allowed = [
    'WebSearch',
    'WebFetch',
    ...(serverFile ? serverRules : []),
    ...(workspace ? claudeWorkspaceRules(workspace) : []),
    ...files.flatMap(pathForms).map((file) => `Read(${inRule(file)})`),
  ]
  return [
    '--strict-mcp-config',
    ...(serverFile ? ['--mcp-config', serverFile] : []),
    '--setting-sources',
    'user',
    // The user's own settings may allow more than the level of the workspace does.
    '--permission-mode',
    'default',
    ...(workspace && workspace.level !== 'read'
      ? ['--settings', JSON.stringify(confinementSettings(workspace))]
      : []),
    // A worktree is a second copy of the project. Claude Code makes one at any level, and its changes would stay there.
    '--disallowedTools',
    'EnterWorktree',
    ...(workspace?.level === 'run' ? [] : ['Bash']),
    ...(workspace && workspace.level !== 'read' ? [] : WRITING_TOOLS),
    '--allowedTools',
    ...new Set(allowed),
  ]
}

export function claudeWorkspaceRules({ path, level }: WorkspaceAccess): string[] {
  const tools = level === 'read' ? ['Read'] : ['Read', ...WRITING_TOOLS]
  const folders = new Set(pathForms(path).map((form) => inRule(form.replace(/\/+$/, ''))))
  const rules = [...folders].flatMap((folder) => tools.map((tool) => `${tool}(${folder}/**)`))
  if (level !== 'run') return rules
  return [...rules, ...PROJECT_COMMANDS.flatMap((command) => [`Bash(${command} *)`, `Bash(${command})`])]
}

/**
 * Two slashes in front of an absolute path mean the root of the disk and not that of the project. Claude Code takes the first closing
 * parenthesis for the end of a rule, as in "Plan (final) v2", so any character may stand for one.
 */
const inRule = (path: string) => `//${path.replace(/[[\]*]/g, '\\$&').replace(/[()]/g, '?')}`

/**
 * Writes the file that tells Claude Code which tool servers there are, and returns its path. Only the user may read the
 * file, since it may contain access tokens. Returns null if it can't be written: Claude Code then runs without tool
 * servers.
 */
function writeServerFile(servers: Record<string, unknown>): string | null {
  const file = dataPath('cache', 'claude-mcp.json')
  try {
    writeJsonAtomicSync(file, { mcpServers: { ...servers, [OWN_SERVER]: ownServerEntry() } }, 0o600)
    return file
  } catch (error) {
    console.warn(`[agents] Claude Code runs without tool servers: ${errMsg(error)}`)
    return null
  }
}

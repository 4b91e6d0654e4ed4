import { existsSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import type { AgentId } from '../../../shared/agent-profiles.ts'

/** Empty folders that agents leave in a workspace, most of them for their sandboxes on Linux. What lies in another folder comes before it. */
const PLACEHOLDERS: Partial<Record<AgentId, string[]>> = {
  claude: ['.claude/.cc-writes', '.claude/worktrees', '.claude'],
  // These folders are closed to commands. They stay there when Codex is stopped.
  codex: ['.git', '.agents', '.codex', '.aws'],
}

/** Returns a function that removes the placeholders after the run, except for folders that exist already. */
export function expectPlaceholders(id: AgentId, workspace: string): () => void {
  const missing = (PLACEHOLDERS[id] ?? [])
    .map((name) => join(workspace, name))
    .filter((path) => !existsSync(path))
  return () => {
    for (const path of missing) {
      try {
        rmdirSync(path)
      } catch {
        // There is none, or it isn't empty.
      }
    }
  }
}

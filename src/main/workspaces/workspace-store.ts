import { AGENT_PROFILES } from '../../shared/agent-profiles.ts'
import { LEVELS, type Workspace } from '../../shared/contract/workspaces.ts'
import { isRecord, list, onlyText } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'

interface Workspaces {
  workspaces: Workspace[]
  /** The one that the chat uses. */
  currentId: string | null
}

export const workspacesFile = stateFile<Workspaces>(
  () => dataPath('bot', 'workspaces.json'),
  ({ workspaces, currentId }) => {
    const known = list(workspaces).flatMap(asWorkspace)
    return { workspaces: known, currentId: known.find(({ id }) => id === currentId)?.id ?? null }
  },
)

/** A record with a level that is unknown here must not give agents any rights, so it doesn't count. */
function asWorkspace(stored: unknown): Workspace[] {
  if (!isRecord(stored)) return []
  const { id, name, path, lastUsedAt, lastRun } = stored
  const isWhole = [id, name, path].every(onlyText) && LEVELS.includes(stored.level as Workspace['level'])
  if (!isWhole) return []
  const workspace = { ...stored, createdAt: Number(stored.createdAt) || 0 } as Workspace
  if (typeof lastUsedAt !== 'number') delete workspace.lastUsedAt
  if (!isRecord(lastRun) || !(String(lastRun.agent) in AGENT_PROFILES)) delete workspace.lastRun
  return [workspace]
}

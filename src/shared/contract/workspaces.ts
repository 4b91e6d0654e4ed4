// The folders of the user in which coding agents may work, and what their runs changed there.

import type { AgentId } from '../agent-profiles.ts'
import type { RunChange } from './bot-chat.ts'

/** What agents may do in a folder: only read, also change files ("edit"), or also run the project's commands ("run"). */
export const LEVELS = ['read', 'edit', 'run'] as const
export type WorkspaceLevel = (typeof LEVELS)[number]

/** A folder in which an agent may work. */
export interface WorkspaceAccess {
  path: string
  level: WorkspaceLevel
}

export interface Workspace extends WorkspaceAccess {
  id: string
  name: string
  createdAt: number
  lastUsedAt?: number
  lastRun?: { at: number; agent: AgentId; changed: number }
  isDefault?: boolean
  /** The name of a scheduled task's own folder. It lies in the default workspace, and isn't stored as a workspace. */
  folder?: string
}

/** A workspace as pages see it. `missing` means that its folder is not on the disk. */
export type ListedWorkspace = Workspace & { missing: boolean }

/** What one run did to one file. */
export interface RunFileDiff extends RunChange {
  /** The changes as a unified diff; empty if they can't be shown. */
  diff: string
  binary: boolean
  tooLarge: boolean
  /** One of the two versions could not be read. */
  missing?: true
  added: number
  removed: number
}

/** The files in `changedSince` have changed since the run. The user has to decide whether to lose these changes. */
export interface AskFirst {
  needsConfirm: true
  changedSince: string[]
}

/** If files are `inTheWay`, nothing was adopted. */
export type AdoptionAnswer = { applied: number; failed: number; inTheWay?: string[] } | AskFirst

export interface WorkspaceRequests {
  'workspaces:list': () => { workspaces: ListedWorkspace[]; currentId: string | null }
  'workspaces:create': (input: { path: string; name?: string; level?: WorkspaceLevel }) => Workspace
  'workspaces:update': (id: string, patch: { name?: string; level?: WorkspaceLevel }) => Workspace
  'workspaces:remove': (id: string) => void
  'workspaces:setCurrent': (id: string | null) => void
  'workspaces:pickFolder': () => string | null
  /** With `folder`, shows a scheduled task's own folder in this workspace. */
  'workspaces:reveal': (id: string, folder?: string) => void
  'workspaces:undoRun': (runId: string, force?: boolean) => { restored: number; failed: number } | AskFirst
  /** Takes an undo back. */
  'workspaces:redoRun': (runId: string, force?: boolean) => { restored: number; failed: number } | AskFirst
  'workspaces:runDiff': (runId: string) => RunFileDiff[]
  'workspaces:adoptRun': (runId: string, force?: boolean) => AdoptionAnswer
}

// The folders of the user in which agents may work.

import { randomUUID } from 'node:crypto'
import { mkdirSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import type { AgentId } from '../../shared/agent-profiles.ts'
import {
  LEVELS,
  type ListedWorkspace,
  type Workspace,
  type WorkspaceLevel,
} from '../../shared/contract/workspaces.ts'
import { excerpt } from '../../shared/text.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { refuseReason } from './allowed-folder.ts'
import { holdsOnlyCopies } from './folder-thread/unfinished.ts'
import { deleteQuietly, snapshotFolder } from './in-thread.ts'
import { workspacesFile } from './workspace-store.ts'

const FOLDER_GONE = {
  en: "That folder isn't there any more — pick it again.",
  zh: '那个文件夹不在了，请重新选一个。',
}
const WORKSPACE_GONE = { en: 'That workspace is gone.', zh: '那个工作区已经不在了。' }

/** Returns all workspaces, with the one that was used last at the beginning. */
export function listWorkspaces(): { workspaces: ListedWorkspace[]; currentId: string | null } {
  const { workspaces, currentId } = workspacesFile.read()
  const usedAt = ({ lastUsedAt, createdAt }: Workspace) => lastUsedAt ?? createdAt
  return {
    workspaces: workspaces
      .toSorted((one, other) => usedAt(other) - usedAt(one))
      .map((workspace) => ({ ...workspace, missing: !folderExists(workspace.path) })),
    currentId,
  }
}

/** Returns null for an unknown id. */
export function getWorkspace(id: string): Workspace | null {
  return workspacesFile.read().workspaces.find((workspace) => workspace.id === id) ?? null
}

/**
 * Returns a workspace with no more rights than it had, nor than the user allows now: they may have changed the level since. Returns
 * null if they have removed the workspace.
 */
export function asAllowedNow(workspace: Workspace): Workspace | null {
  const known = getWorkspace(workspace.id)
  const level = LEVELS.find((lower) => lower === known?.level || lower === workspace.level)
  return known && level ? { ...workspace, level } : null
}

/** Returns the same folder as one in which agents may only read. */
export function readOnly(workspace: Workspace | null): Workspace | null {
  return workspace && { ...workspace, level: 'read' }
}

/** Whether a folder is there. A link to a folder counts as one. */
export function folderExists(path: string): boolean {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}

interface NewWorkspace {
  path: string
  name?: unknown
  level?: unknown
}

/** Adds a folder. One that is in the list already keeps its name and its level. */
export function createWorkspace(wanted: NewWorkspace): Workspace {
  const path = resolve(wanted.path)
  if (!wanted.path || !folderExists(path)) throw new ErrorForUser(FOLDER_GONE)
  const reason = refuseReason(path)
  if (reason) throw new Error(reason)
  const known = workspacesFile.read().workspaces.find((workspace) => workspace.path === path)
  if (known) return known
  return workspacesFile.change((state) => {
    const workspace: Workspace = {
      id: randomUUID(),
      name: nameOf(wanted.name) || basename(path),
      path,
      level: levelOf(wanted.level) ?? 'read',
      createdAt: Date.now(),
    }
    state.workspaces.push(workspace)
    state.currentId ??= workspace.id
    return workspace
  })
}

const LONGEST_NAME = 60
const nameOf = (name: unknown) => excerpt(trimmed(name), 0, LONGEST_NAME)

function levelOf(level: unknown): WorkspaceLevel | undefined {
  return LEVELS.find((known) => known === level)
}

/** Changes the name or the level. An empty name and an unknown level change nothing. */
export function updateWorkspace(id: string, { name, level }: { name?: unknown; level?: unknown }): Workspace {
  return changeWorkspace(id, (workspace) => {
    workspace.name = nameOf(name) || workspace.name
    workspace.level = levelOf(level) ?? workspace.level
  })
}

function changeWorkspace(id: string, change: (workspace: Workspace) => void): Workspace {
  return workspacesFile.change(({ workspaces }) => {
    const workspace = workspaces.find((known) => known.id === id)
    if (!workspace) throw new ErrorForUser(WORKSPACE_GONE)
    change(workspace)
    return workspace
  })
}

/**
 * Removes a workspace from the list, and its snapshots. The folder of the user stays as it is, and so does what an interrupted change
 * there could not put back.
 */
export function removeWorkspace(id: string): void {
  if (!getWorkspace(id)) return
  workspacesFile.change((state) => {
    state.workspaces = state.workspaces.filter((workspace) => workspace.id !== id)
    if (state.currentId === id) state.currentId = null
  })
  void deleteSnapshots(id)
}

async function deleteSnapshots(id: string): Promise<void> {
  for (const name of foldersIn(snapshotFolder(id))) {
    const folder = snapshotFolder(id, name)
    if (!holdsOnlyCopies(folder)) await deleteQuietly(folder)
  }
}

export function setCurrentWorkspace(id: string | null): void {
  workspacesFile.change((state) => {
    state.currentId = state.workspaces.find((workspace) => workspace.id === id)?.id ?? null
  })
}

/** Records that a run has ended in a workspace. Does nothing if the user has removed the workspace meanwhile. */
export function recordWorkspaceRun(id: string, run: { agent: AgentId; changed: number }): void {
  if (!getWorkspace(id)) return
  const at = Date.now()
  changeWorkspace(id, (workspace) => Object.assign(workspace, { lastUsedAt: at, lastRun: { at, ...run } }))
}

/** Returns the workspace for work that has no folder of its own, and makes it if necessary. */
export function ensureDefaultWorkspace(): Workspace {
  const path = join(homedir(), 'Ombrel')
  mkdirSync(path, { recursive: true })
  const { workspaces } = workspacesFile.read()
  const known =
    workspaces.find(({ isDefault }) => isDefault) ?? workspaces.find((other) => other.path === path)
  if (known?.isDefault) return known
  if (known) return changeWorkspace(known.id, (workspace) => Object.assign(workspace, { isDefault: true }))
  return workspacesFile.change((state) => {
    const workspace: Workspace = {
      id: randomUUID(),
      name: 'Ombrel',
      path,
      level: 'edit',
      createdAt: Date.now(),
      isDefault: true,
    }
    state.workspaces.push(workspace)
    return workspace
  })
}

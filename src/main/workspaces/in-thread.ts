import { dataPath } from '../foundation/data-folder.ts'
import { startThread } from '../foundation/start-thread.ts'
import { callThread } from '../foundation/thread-calls.ts'
import type { FolderCalls } from './folder-thread/folder-thread.ts'

/** Does work in a folder without blocking the core. Each call has a thread of its own, so that none waits for another. */
export async function inThread<Name extends keyof FolderCalls>(
  name: Name,
  ...given: Parameters<FolderCalls[Name]>
): Promise<ReturnType<FolderCalls[Name]>> {
  const thread = callThread<FolderCalls>(startThread('workspaces/folder-thread', 'folder-thread', {}))
  try {
    return (await thread.call(name, ...given)) as ReturnType<FolderCalls[Name]>
  } finally {
    thread.close()
  }
}

/** Deletes a folder of Ombrel's own. One that can't be deleted only takes space. */
export async function deleteQuietly(folder: string): Promise<void> {
  await inThread('deleteFolder', folder).catch((error) => {
    console.warn(`[workspaces] ${folder} can't be deleted:`, error)
  })
}

/** Returns the folder of all snapshots, of those of one workspace, or of a single one. */
export function snapshotFolder(...workspaceAndSnapshot: string[]): string {
  return dataPath('bot', 'workspace-snapshots', ...workspaceAndSnapshot)
}

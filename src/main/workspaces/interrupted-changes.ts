// An undo or an adoption that was interrupted by a crash has changed only some of the files. The next start puts these back, so that
// it can simply be done again.

import { basename } from 'node:path'
import { postAssistantNotice } from '../chat/notices.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { isUnfinished } from './folder-thread/unfinished.ts'
import { inThread, snapshotFolder } from './in-thread.ts'

/** The data folders in which this run of Ombrel has looked already. */
const looked = new Map<string, Promise<void>>()

/**
 * To be called after each start, and before anything is done with snapshots. Only the first call does something: what is unfinished
 * then can't be the work of this run of Ombrel.
 */
export function takeBackInterruptedChanges(): Promise<void> {
  const folder = snapshotFolder()
  const looking = looked.get(folder) ?? takeBackAllIn(folder)
  looked.set(folder, looking)
  return looking
}

export async function takeBackAllIn(folder: string): Promise<void> {
  for (const workspaceId of foldersIn(folder)) await takeBackIn(workspaceId)
}

/**
 * Takes back what is still unfinished in a workspace, for example since its disk wasn't connected. The caller holds its lock. For `told`,
 * see `takeBack`.
 */
export async function takeBackIn(workspaceId: string, told?: string[]): Promise<void> {
  for (const name of foldersIn(snapshotFolder(workspaceId))) {
    const record = snapshotFolder(workspaceId, name)
    if (!isUnfinished(record)) continue
    await takeBack(record, told).catch((error) => {
      console.error(`[workspaces] interrupted changes stay as they are, see ${record}:`, error)
    })
  }
}

/** If `told` is given, the user knows of the interruption and of these files, and only reads about others that could not be put back. */
export async function takeBack(record: string, told?: string[]): Promise<void> {
  const taken = await inThread('takeBackInterrupted', record)
  if (!taken) return
  const stuck = taken.left.filter((path) => !told?.includes(path))
  // An adoption that can simply be repeated is finished soon after the start, without the user.
  if ((told || taken.purpose === 'adoption') && stuck.length === 0) return
  const { again, redoAgain, left } = WORDS[resolveUiLanguage()]
  const folder = basename(taken.root)
  const lines = stuck.slice(0, MOST_NAMED).map((path) => `- \`${path}\``)
  if (stuck.length > MOST_NAMED) lines.push(`- … (+${stuck.length - MOST_NAMED})`)
  const files = lines.join('\n')
  const unchanged = taken.purpose === 'redo' ? redoAgain(folder) : again(folder)
  await postAssistantNotice(files ? left(folder, files, record) : unchanged, { quotesOthers: true })
}

const MOST_NAMED = 20

const WORDS = {
  en: {
    again: (folder: string) =>
      `Ombrel closed while it was undoing changes in “${folder}”. All files there are as they were before, so you can undo them again.`,
    redoAgain: (folder: string) =>
      `Ombrel closed while it was bringing changes back in “${folder}”. All files there are as they were before, so you can bring them back again.`,
    left: (folder: string, files: string, record: string) =>
      `Ombrel couldn't finish changing files in “${folder}”, and put them back. These stay as they are now, since they have changed or can't be written:\n\n${files}\n\nTheir earlier versions are in \`${record}\`.`,
  },
  zh: {
    again: (folder: string) =>
      `Ombrel 在「${folder}」里撤销改动时被关闭了。那里的文件都已恢复到撤销之前，可以重新撤销。`,
    redoAgain: (folder: string) =>
      `Ombrel 在「${folder}」里找回改动时被关闭了。那里的文件都和之前一样，可以重新找回。`,
    left: (folder: string, files: string, record: string) =>
      `Ombrel 没能改完「${folder}」里的文件，已经把它们恢复了。下面这些之后又有改动，或者写不进去，所以保持现在的样子：\n\n${files}\n\n它们之前的版本在 \`${record}\`。`,
  },
}

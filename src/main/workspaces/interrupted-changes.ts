// An undo or an adoption that was interrupted by a crash has changed only some of the files. The next start puts these back, so that
// the user can simply begin again.

import { basename } from 'node:path'
import { postAssistantNotice } from '../chat/notices.ts'
import { dataPath } from '../foundation/data-folder.ts'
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
  const folder = dataPath('bot', 'workspace-snapshots')
  const looking = looked.get(folder) ?? takeBackAllIn(folder)
  looked.set(folder, looking)
  return looking
}

export async function takeBackAllIn(folder: string): Promise<void> {
  for (const workspaceId of foldersIn(folder)) {
    for (const name of foldersIn(snapshotFolder(workspaceId))) {
      const record = snapshotFolder(workspaceId, name)
      if (!isUnfinished(record)) continue
      await takeBack(record).catch((error) => {
        console.error(`[workspaces] interrupted changes stay as they are, see ${record}:`, error)
      })
    }
  }
}

async function takeBack(record: string): Promise<void> {
  const taken = await inThread('takeBackInterrupted', record)
  if (!taken) return
  const { begin, left } = WORDS[resolveUiLanguage()]
  const folder = basename(taken.root)
  const words =
    taken.left.length === 0 ? begin(folder) : left(folder, taken.left.map(inQuotes).join('\n'), record)
  await postAssistantNotice(words, { quotesOthers: true })
}

const inQuotes = (path: string) => `- \`${path}\``

const WORDS = {
  en: {
    begin: (folder: string) =>
      `Ombrel closed while it was undoing or adopting changes in “${folder}”. All files there are as they were before, so you can do it again.`,
    left: (folder: string, files: string, record: string) =>
      `Ombrel closed while it was undoing or adopting changes in “${folder}”. These files have changed since, so I left them as they are:\n\n${files}\n\nTheir earlier versions are in \`${record}\`.`,
  },
  zh: {
    begin: (folder: string) =>
      `Ombrel 在「${folder}」里撤销或采用改动时被关闭了。那里的文件都已恢复原样，可以重新操作一次。`,
    left: (folder: string, files: string, record: string) =>
      `Ombrel 在「${folder}」里撤销或采用改动时被关闭了。这些文件之后又有改动，所以保持现状：\n\n${files}\n\n它们之前的版本在 \`${record}\`。`,
  },
}

import { chmodSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { entriesOf } from '../../foundation/read-folder.ts'

/** Deletes a folder of Ombrel's own. Agents may leave folders there in which nobody may write, such as those of Go's packages. */
export function deleteFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch {
    openFolders(folder)
    rmSync(folder, { recursive: true, force: true })
  }
}

function openFolders(folder: string): void {
  chmodSync(folder, 0o700)
  for (const entry of entriesOf(folder)) if (entry.isDirectory()) openFolders(join(folder, entry.name))
}

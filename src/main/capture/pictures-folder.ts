// The folder for screenshots and copied pictures until the user has decided what to do with them. A page that is made
// from such a picture gets its own copy.

import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { dataPath } from '../foundation/data-folder.ts'

const KEPT_DAYS = 30
const PICTURE_NAMES = /^(?:snap|clip)-\d+\.png$/

const folder = () => dataPath('data', 'snaps')

/** Returns the path for a new screenshot ("snap") or copied picture ("clip"). */
export function newPicturePath(origin: 'snap' | 'clip'): string {
  mkdirSync(folder(), { recursive: true })
  return join(folder(), `${origin}-${Date.now()}.png`)
}

/**
 * Deletes pictures after 30 days. Those that the user has sent to the chat are kept until then, since a page can be
 * made from them.
 */
export function sweepOldPictures(): void {
  try {
    const names = readdirSync(folder()).filter((name) => PICTURE_NAMES.test(name))
    for (const path of names.map((name) => join(folder(), name))) {
      if (Date.now() - statSync(path).mtimeMs > KEPT_DAYS * 24 * 60 * 60 * 1000) rmSync(path)
    }
  } catch (error) {
    // The folder doesn't exist before the first picture.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return
    console.warn(`[snap] old pictures could not be deleted: ${errMsg(error)}`)
  }
}

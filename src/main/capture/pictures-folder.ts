// Where pictures lie while somebody decides what becomes of them. A page that is made of one has a copy of its own.

import { mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { dataPath } from '../foundation/data-folder.ts'

const KEPT_DAYS = 30
const OURS = /^(?:snap|clip)-\d+\.png$/

const folder = () => dataPath('data', 'snaps')

/** The file for a new screenshot, or for a picture that the user has copied. */
export function newPicturePath(origin: 'snap' | 'clip'): string {
  mkdirSync(folder(), { recursive: true })
  return join(folder(), `${origin}-${Date.now()}.png`)
}

/** By then nobody comes back to a picture that went to the chat, or that was never decided about. */
export function sweepOldPictures(): void {
  try {
    const names = readdirSync(folder()).filter((name) => OURS.test(name))
    for (const path of names.map((name) => join(folder(), name))) {
      if (Date.now() - statSync(path).mtimeMs > KEPT_DAYS * 24 * 60 * 60 * 1000) rmSync(path)
    }
  } catch (error) {
    // There is no folder before the first picture.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return
    console.warn(`[snap] old pictures could not be cleared away: ${errMsg(error)}`)
  }
}

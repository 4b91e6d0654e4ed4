// Takes a screenshot of a part of the screen that the user selects.

import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { desktop } from '../../platform/desktop.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { assistHelperPath } from '../foundation/system/permissions.ts'
import { newPicturePath } from './pictures-folder.ts'

/** Returns the path of the picture, or null if the user cancels. */
export async function takePicture(): Promise<string | null> {
  const file = newPicturePath('snap')
  if (process.platform === 'darwin') {
    await takeWithMac(file)
  } else {
    const png = await desktop.pictures.take()
    if (png) writeFileAtomicSync(file, png)
  }
  return existsSync(file) ? file : null
}

/** When the user cancels, the program writes no file. Its exit status doesn't tell, so it is ignored. */
function takeWithMac(file: string): Promise<void> {
  const helper = assistHelperPath()
  const [program, args] = helper
    ? [helper, ['--snap', file]]
    : ['/usr/sbin/screencapture', ['-i', '-x', file]]
  return new Promise((done) => {
    execFile(program, args, () => done())
  })
}

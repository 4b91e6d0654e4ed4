import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { desktop } from '../../platform/desktop.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { assistHelperPath } from '../foundation/system/permissions.ts'
import { newPicturePath } from './pictures-folder.ts'

/** Lets the user choose a part of the screen. Answers the file with its picture; null when they choose none. */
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

/** The programs leave no file when the user cancels; their exit status says nothing about it. */
function takeWithMac(file: string): Promise<void> {
  const helper = assistHelperPath()
  const [program, args] = helper
    ? [helper, ['--snap', file]]
    : ['/usr/sbin/screencapture', ['-i', '-x', file]]
  return new Promise((done) => {
    execFile(program, args, () => done())
  })
}

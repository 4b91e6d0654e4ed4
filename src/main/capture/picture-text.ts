// Reads the text in a picture with a helper program (OCR).

import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { findHelperProgram } from '../foundation/helper-program.ts'

const TIMEOUT_MS = 15_000
const MAX_BYTES = 4 * 1024 * 1024

/** Returns the text in a picture. Throws an error if the helper program is missing or fails. */
export async function readPictureText(pngPath: string): Promise<string> {
  const helper = findHelperProgram('OmbrelSnapOCR')
  if (!helper) throw new Error('OmbrelSnapOCR helper not found')
  const limits = { timeout: TIMEOUT_MS, maxBuffer: MAX_BYTES, killSignal: 'SIGKILL' } as const
  try {
    const { stdout } = await promisify(execFile)(helper, [pngPath], limits)
    return stdout.trim()
  } catch (cause) {
    throw new ErrorForUser(
      { en: 'The text in the picture could not be read.', zh: '没能读出图片里的文字。' },
      { cause },
    )
  }
}

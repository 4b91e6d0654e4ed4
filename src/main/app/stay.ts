import { resumeDictation } from '../dictation/dictation.ts'
import { resetQuitting } from '../windows/quitting.ts'

/** The user was asked on the way out, and has decided to stay after all. */
export function stay(): void {
  resetQuitting()
  resumeDictation()
}

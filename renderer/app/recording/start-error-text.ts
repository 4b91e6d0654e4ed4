import { startFailureText } from '../../../src/shared/meetings/start-failure.ts'
import { languageNow } from '../../ui/language.ts'
import { ipcReason } from '../error-text.ts'

/** Says why a recording could not start. */
export function startErrorText(error: unknown): string {
  return startFailureText(ipcReason(error), languageNow())
}

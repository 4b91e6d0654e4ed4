import { desktop } from '../../platform/desktop.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

const BUTTONS = { en: ['Wait', 'Quit anyway'], zh: ['等一下', '仍然退出'] }

/** Asks the user whether to quit although something is still running. Returns true for "Quit anyway". */
export async function quitsAnyway(message: string, detail: string): Promise<boolean> {
  const answer = await desktop.dialogs.ask({
    kind: 'question',
    message,
    detail,
    buttons: BUTTONS[resolveUiLanguage()],
    defaultButton: 0,
    cancelButton: 0,
  })
  return answer === 1
}
